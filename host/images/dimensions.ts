/** TVs and servers send sizes as numbers or as texts. */
export function isPortraitDimensions(
  dimensions: { width?: number | string | null; height?: number | string | null } | null | undefined,
): boolean {
  return Number(dimensions?.height) > Number(dimensions?.width)
}
