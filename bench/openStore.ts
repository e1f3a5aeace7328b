import { AtomicStorageService } from '../host/storage/atomicStorageService'

/** Opens the host's store in a folder. The host itself can only read it if `key` is the one from its configuration. */
export function openStore(folder: string, key = 'bench'): AtomicStorageService {
  const store = new AtomicStorageService({ folder, key })
  store.openForWriting()
  return store
}
