import type { FolderEntry } from './messages'

export type ModifierKeys = Pick<MouseEvent, 'shiftKey' | 'ctrlKey' | 'metaKey'>

const noModifierKeys: ModifierKeys = { shiftKey: false, ctrlKey: false, metaKey: false }

/** Remembers which entries of a folder the user has chosen in the file dialog, and which one has the keyboard focus. */
export class FileSelection {
  /** The entries that the dialog lists. */
  entries: readonly FolderEntry[] = []
  /** The index of the entry with the keyboard focus, or -1. */
  current = -1
  private readonly chosenPaths = new Set<string>()
  /** The index of the entry at which a range begins that the user chooses with the Shift key. */
  private rangeStart = 0
  private typed = { text: '', at: 0 }

  constructor(private readonly allowsSeveral: boolean) {}

  /** The chosen entries that the dialog lists at the moment. */
  get chosen(): FolderEntry[] {
    return this.entries.filter((entry) => this.isChosen(entry))
  }

  get currentEntry(): FolderEntry | undefined {
    return this.entries[this.current]
  }

  isChosen({ path }: FolderEntry): boolean {
    return this.chosenPaths.has(path)
  }

  /** Lists other entries, or the same ones in another order. Those that were chosen stay chosen. */
  showEntries(entries: readonly FolderEntry[]): void {
    this.entries = entries
    this.current = -1
    this.rangeStart = 0
  }

  clear(): void {
    this.current = -1
    this.rangeStart = 0
    this.chosenPaths.clear()
  }

  /** Chooses an entry. With Ctrl, the other chosen entries stay chosen. With Shift, a range of files is chosen. */
  choose(index: number, { shiftKey, ctrlKey, metaKey }: ModifierKeys = noModifierKeys): void {
    const entry = this.entries[index]
    if (!entry) return
    const keepsOthers = this.allowsSeveral && (ctrlKey || metaKey)
    if (!keepsOthers) this.chosenPaths.clear()
    if (this.allowsSeveral && shiftKey) {
      const [from, to] = [Math.min(this.rangeStart, index), Math.max(this.rangeStart, index)]
      this.addFiles(this.entries.slice(from, to + 1))
    } else {
      this.rangeStart = index
      if (keepsOthers && this.isChosen(entry)) this.chosenPaths.delete(entry.path)
      else this.chosenPaths.add(entry.path)
    }
    this.current = index
  }

  chooseAllFiles(): void {
    this.addFiles(this.entries)
  }

  /**
   * Finds the first entry whose name begins with this letter and the letters that the user has typed just before.
   * Returns its index, or -1.
   */
  findByTyping(letter: string): number {
    const now = performance.now()
    this.typed = { text: now - this.typed.at < 800 ? this.typed.text + letter : letter, at: now }
    const text = this.typed.text.toLowerCase()
    return this.entries.findIndex(({ name }) => name.toLowerCase().startsWith(text))
  }

  private addFiles(entries: readonly FolderEntry[]): void {
    for (const { path, isFolder } of entries) if (!isFolder) this.chosenPaths.add(path)
  }
}
