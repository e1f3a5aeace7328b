import type { HostConnection } from './pageConnection'

/** Lets the host read entries of the page's local storage. */
export function answerStorageQuestions(connection: HostConnection): void {
  connection.listen('page.onStorageWanted', (id, keys) => {
    const values = (keys as string[]).map((key) => localStorage.getItem(key))
    connection.tell('page.storageRead', [id, values])
  })
}
