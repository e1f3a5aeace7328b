export const ACCOUNT_OUT_OF_REACH_MESSAGE =
  "Orvella's server can't be reached. Check your internet connection."

/**
 * Whether an answer is a web page. The account server never answers a request of Orvella with one, so the page is from
 * another server, for example a hotel's login page.
 */
export const isWebPage = (body: unknown): boolean => typeof body === 'string' && /^\s*</.test(body)

/**
 * Finds the list in a server's answer, or returns null. The list is the answer itself, or a field of the answer with
 * one of the names `keys`. Some servers wrap their answer in a field "data", so the list may also be in there.
 */
export function findListInAnswer<Item>(body: unknown, keys: readonly string[]): Item[] | null {
  const data = fieldOf(body, 'data')
  const places = [
    body,
    ...keys.map((key) => fieldOf(body, key)),
    data,
    ...keys.map((key) => fieldOf(data, key)),
  ]
  return (places.find(Array.isArray) as Item[] | undefined) ?? null
}

/**
 * Like `findListInAnswer`, but returns an empty list if there is none, for example because the answer isn't JSON. For
 * web pages of other servers, `apiClient` and `AccountClient` throw an error earlier.
 */
export const findListInAnswerOrEmpty = <Item>(body: unknown, keys: readonly string[]): Item[] =>
  findListInAnswer<Item>(body, keys) ?? []

/** Reads a field of an answer. Undefined if the answer isn't an object or doesn't have the field. */
export function fieldOf(record: unknown, key: string): unknown {
  return typeof record === 'object' && record !== null ? (record as Record<string, unknown>)[key] : undefined
}

/**
 * Parses JSON from a server. Replaces addresses of local files by null, because strangers may have written them. On
 * Windows, such an address can lead to another computer, which would then learn who the user is. `page` is the address
 * of the page that will show the pictures. The window must pass its own address, because the default has no port.
 */
export const parseJsonWithoutLocalFiles = (text: string, page = 'http://127.0.0.1/'): unknown =>
  JSON.parse(text, (name, value: unknown) =>
    typeof value === 'string' && (name === 'localPath' || isAddressOfLocalFile(value, page)) ? null : value,
  )

function isAddressOfLocalFile(text: string, page: string): boolean {
  // Browsers ignore these characters in an address, so they must not hide the address of a local file.
  const address = text.replace(/[\t\n\r]/g, '').trimStart()
  if (!address.includes('local-file')) return false
  if (address.startsWith('local-file:')) return true
  if (!URL.canParse(address, page)) return false
  const { origin, pathname } = new URL(address, page)
  return origin === new URL(page).origin && pathname.startsWith('/local-file/')
}
