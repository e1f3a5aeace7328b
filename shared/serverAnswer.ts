/**
 * The JSON of a server, which knows no file of this computer. A text that would open one becomes null: what
 * strangers have published comes this way, and on Windows a path can lead to another computer, which then learns
 * who asks. `page` is the address of the page that will draw the pictures.
 */
export const parseServerAnswer = (text: string, page = 'http://127.0.0.1/'): unknown =>
  JSON.parse(text, (name, value: unknown) =>
    typeof value === 'string' && (name === 'localPath' || opensFile(value, page)) ? null : value,
  )

function opensFile(text: string, page: string): boolean {
  // Browsers leave these out of an address.
  const address = text.replace(/[\t\n\r]/g, '').trimStart()
  if (!address.includes('local-file')) return false
  if (address.startsWith('local-file:')) return true
  if (!URL.canParse(address, page)) return false
  const { origin, pathname } = new URL(address, page)
  return origin === new URL(page).origin && pathname.startsWith('/local-file/')
}
