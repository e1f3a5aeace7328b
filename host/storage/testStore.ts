import { AtomicStorageService } from './atomicStorageService'
import { testFolder } from './testFolder'

/** An empty key-value store for the running test. */
export function testStore(): AtomicStorageService {
  const storage = new AtomicStorageService({ folder: testFolder(), key: 'test' })
  storage.openForWriting()
  return storage
}
