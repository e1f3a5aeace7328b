/**
 * Returns the dropped files, and the files in dropped folders, except hidden and unreadable ones. Must be called while
 * the drop event is handled, because browsers empty the event's data afterwards.
 */
export async function readFilesDuringDropEvent({ items }: Pick<DataTransfer, 'items'>): Promise<File[]> {
  const reading = Array.from(items, async (item) => {
    const entry = item.webkitGetAsEntry()
    return entry?.isDirectory ? readEntry(entry) : (item.getAsFile() ?? [])
  })
  return (await Promise.all(reading)).flat()
}

/** Returns a file, or all files in a folder. Leaves out those that can't be read. */
async function readEntry(entry: FileSystemEntry): Promise<File[]> {
  try {
    if (entry.isDirectory) return await readFolder(entry as FileSystemDirectoryEntry)
    return [
      await new Promise<File>((resolve, reject) => (entry as FileSystemFileEntry).file(resolve, reject)),
    ]
  } catch (error) {
    console.error(`Failed to read ${entry.name} in a dropped folder:`, error)
    return []
  }
}

async function readFolder(folder: FileSystemDirectoryEntry): Promise<File[]> {
  const reader = folder.createReader()
  const entries: FileSystemEntry[] = []
  // Browsers return the entries in several parts. The last part is empty.
  let part: FileSystemEntry[]
  do {
    part = await new Promise((resolve, reject) => reader.readEntries(resolve, reject))
    entries.push(...part)
  } while (part.length > 0)
  // Leaves out hidden files. Macs store one beside each photo on a memory card, with the photo's name and file type.
  const visible = entries.filter(({ name }) => !name.startsWith('.'))
  visible.sort((a, b) => a.name.localeCompare(b.name, undefined, { numeric: true }))
  return (await Promise.all(visible.map(readEntry))).flat()
}
