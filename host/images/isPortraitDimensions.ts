/** Whether a picture is higher than wide. Accepts strings too, because some TVs and servers send sizes as strings. */
export function isPortraitDimensions(
  dimensions: { width?: number | string | null; height?: number | string | null } | null | undefined,
): boolean {
  return Number(dimensions?.height) > Number(dimensions?.width)
}
