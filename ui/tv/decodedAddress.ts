/** A TV's address from a path. One that can't be decoded is taken as it stands. */
export function decodedAddress(text = ''): string {
  try {
    return decodeURIComponent(text)
  } catch {
    return text
  }
}
