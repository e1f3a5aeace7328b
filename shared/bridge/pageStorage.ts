import type { HostConnection } from './pageConnection'

/** Answers the host's requests for entries of the page's local storage. */
export function answerLocalStorageReads(connection: HostConnection): void {
  connection.listen('page.onStorageWanted', (id, keys) => {
    const values = (keys as string[]).map((key) => localStorage.getItem(key))
    connection.tell('page.storageRead', [id, values])
  })
}
