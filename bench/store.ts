import { mkdtempSync, readFileSync, renameSync, rmSync, writeFileSync } from 'node:fs'
import { tmpdir } from 'node:os'
import { join } from 'node:path'
import { AtomicStorageService } from '../host/storage/atomicStorageService'

const PIECES = 5000
const WRITES = 600

/**
 * What a collection sync asks of the store: small changes while it holds the record of thousands of pieces.
 * The least that this needs is to write the same file as often, and to replace the earlier one only when it is whole.
 */
export async function smallWritesBesideManyPieces(): Promise<{ oursMs: number; leastMs: number }> {
  const folder = mkdtempSync(join(tmpdir(), 'orvella-bench-'))
  try {
    const store = new AtomicStorageService({ folder, key: 'bench' })
    store.open()
    await store.atomicWrite('tvArtworkTracking', trackedPieces())
    const content = readFileSync(join(folder, 'orvella-storage'))

    // In turns, so that a busy moment of the disk meets both.
    let [oursMs, leastMs] = [0, 0]
    for (let i = 0; i < WRITES; i++) {
      const start = performance.now()
      if (!(await store.atomicWrite('tvUploadDeduplication', { uploaded: i }))) throw new Error('Not written')
      const between = performance.now()
      writeFileSync(join(folder, 'least.tmp'), content)
      renameSync(join(folder, 'least.tmp'), join(folder, 'least'))
      oursMs += between - start
      leastMs += performance.now() - between
    }
    return { oursMs, leastMs }
  } finally {
    rmSync(folder, { recursive: true })
  }
}

export function trackedPieces() {
  return Array.from({ length: PIECES }, (_, i) => ({
    contentId: `MY_F${i}`,
    title: `Picture ${i}`,
    urls: { full: `https://pictures.example/${i}/full.jpg` },
    description: 'The record of one piece takes about a kilobyte. '.repeat(18),
  }))
}
