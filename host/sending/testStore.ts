import { AtomicStorageService } from '../storage/atomicStorageService'
import { testFolder } from '../storage/testFolder'

/** An empty key-value store of the running test's own. */
export function testStore(): AtomicStorageService {
  const storage = new AtomicStorageService({ folder: testFolder(), key: 'test' })
  storage.open()
  return storage
}
