import { mkdtempSync, readFileSync, renameSync, rmSync, writeFileSync } from 'node:fs'
import { tmpdir } from 'node:os'
import { join } from 'node:path'
import type { Comparison } from './compareWithBaseline'
import { openStore } from './openStore'

const PIECES = 5000
const WRITES = 600

/**
 * Small changes, like those of a collection sync, to a store that contains the records of thousands of pieces.
 * Baseline: replacing an equally large file just as often.
 */
export async function measureSmallWritesToLargeStore(): Promise<Comparison> {
  const folder = mkdtempSync(join(tmpdir(), 'orvella-bench-'))
  try {
    const store = openStore(folder)
    await store.atomicWrite('tvArtworkTracking', createPieceRecords())
    const content = readFileSync(join(folder, 'orvella-storage'))

    // Measures the store and the baseline in turns, so that other load on the disk affects both equally.
    let [ours, baseline] = [0, 0]
    for (let i = 0; i < WRITES; i++) {
      const start = performance.now()
      if (!(await store.atomicWrite('tvUploadDeduplication', { uploaded: i }))) throw new Error('Not written')
      const between = performance.now()
      writeFileSync(join(folder, 'baseline.tmp'), content)
      renameSync(join(folder, 'baseline.tmp'), join(folder, 'baseline'))
      ours += between - start
      baseline += performance.now() - between
    }
    return { ours, baseline }
  } finally {
    rmSync(folder, { recursive: true })
  }
}

export function createPieceRecords() {
  return Array.from({ length: PIECES }, (_, i) => ({
    contentId: `MY_F${i}`,
    title: `Picture ${i}`,
    urls: { full: `https://pictures.example/${i}/full.jpg` },
    description: 'The record of one piece takes about a kilobyte. '.repeat(18),
  }))
}
