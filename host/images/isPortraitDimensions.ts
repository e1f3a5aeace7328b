/**
 * Whether a picture is higher than wide. False if its size isn't known. Accepts strings too, because some TVs and
 * servers send sizes as strings.
 */
export function isPortraitDimensions(
  dimensions: { width?: number | string | null; height?: number | string | null } | null | undefined,
): boolean {
  return Number(dimensions?.height) > Number(dimensions?.width)
}
