/**
 * Parses JSON from a server. Replaces addresses of local files by null, because strangers may have written them. On
 * Windows, such an address can lead to another computer, which would then learn who the user is. `page` is the address
 * of the page that will show the pictures.
 */
export const parseJsonWithoutLocalFiles = (text: string, page = 'http://127.0.0.1/'): unknown =>
  JSON.parse(text, (name, value: unknown) =>
    typeof value === 'string' && (name === 'localPath' || opensFile(value, page)) ? null : value,
  )

function opensFile(text: string, page: string): boolean {
  // Browsers ignore these characters in an address, so they must not hide the address of a local file.
  const address = text.replace(/[\t\n\r]/g, '').trimStart()
  if (!address.includes('local-file')) return false
  if (address.startsWith('local-file:')) return true
  if (!URL.canParse(address, page)) return false
  const { origin, pathname } = new URL(address, page)
  return origin === new URL(page).origin && pathname.startsWith('/local-file/')
}
