import { existsSync, mkdirSync, readFileSync, writeFileSync } from 'node:fs'
import { join } from 'node:path'

/**
 * Stores each painting as a separate file or, without a folder, in memory. If the paintings were part of the account's
 * state, every change of the state would write all of them again.
 */
export class PaintingFiles {
  private readonly inMemory = new Map<string, Buffer>()

  constructor(private readonly folder: string | null) {}

  save(name: string, picture: Buffer): void {
    if (!this.folder) return void this.inMemory.set(name, picture)
    mkdirSync(this.folder, { recursive: true })
    writeFileSync(join(this.folder, name), picture)
  }

  read(name: string): Buffer | null {
    if (!/^[\w-]+\.jpg$/.test(name)) return null
    if (!this.folder) return this.inMemory.get(name) ?? null
    const path = join(this.folder, name)
    return existsSync(path) ? readFileSync(path) : null
  }
}
