import type { HostConnection } from './pageConnection'

/** Lets the host read the page's local storage, which contains the saved TVs of earlier versions. */
export function answerLocalStorageReads(connection: HostConnection): void {
  connection.listen('page.onStorageWanted', (id, keys) => {
    const values = (keys as string[]).map((key) => localStorage.getItem(key))
    connection.tell('page.storageRead', [id, values])
  })
}
