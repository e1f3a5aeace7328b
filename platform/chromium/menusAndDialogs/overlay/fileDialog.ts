import type { FileFilter, OpenDialogOptions, SaveDialogOptions } from '../../../desktop'
import { createElement, createIcon } from './element'
import type { Folder, FolderEntry, OverlayRequest } from './messages'
import { showMessageBox } from './messageBox'
import { openModal } from './modal'

const FOLDER = 'M3 6.5a1 1 0 0 1 1-1h5l2 2.5h9a1 1 0 0 1 1 1v9a1 1 0 0 1-1 1H4a1 1 0 0 1-1-1z'
const FILE = 'M6 3.5h8l4 4v13H6zM14 3.5v4h4'
const PICTURE = 'M4 5h16v14H4zM4 16l4.5-5 4 4.5 2.5-2.5 5 5M15.5 9.5h.01'
const PICTURES = /\.(jpe?g|png|gif|webp|avif|bmp|svg)$/i
const PREVIEW_LIMIT = 60 * 1024 * 1024

type Ask = (request: OverlayRequest) => Promise<unknown>

interface Task {
  folder: Folder
  ask: Ask
  onAnswer(paths: string[] | null): void
}

/** Lets the user choose existing files, or a folder. Returns a function that closes the dialog. */
export function drawOpenDialog(options: OpenDialogOptions, task: Task): () => void {
  const picksFolder = options.kind === 'folder'
  return new FileDialog(task, {
    title: options.title ?? (picksFolder ? 'Choose a Folder' : 'Open'),
    message: options.message,
    button: options.buttonLabel ?? 'Open',
    filters: picksFolder ? [] : (options.filters ?? []),
    multiple: options.multiple === true,
    picks: picksFolder ? 'folder' : 'file',
    createsFolders: options.createFolder === true,
  }).close
}

/** Lets the user choose the folder and the name of a new file. Returns a function that closes the dialog. */
export function drawSaveDialog(options: SaveDialogOptions, name: string, task: Task): () => void {
  return new FileDialog(task, {
    title: options.title ?? 'Save',
    button: options.buttonLabel ?? 'Save',
    filters: options.filters ?? [],
    multiple: false,
    picks: 'new',
    name,
    createsFolders: true,
  }).close
}

interface Look {
  title: string
  message?: string
  button: string
  filters: FileFilter[]
  multiple: boolean
  picks: 'file' | 'folder' | 'new'
  name?: string
  createsFolders: boolean
}

class FileDialog {
  readonly close: () => void
  private readonly trail = createElement('nav', {
    className: 'trail',
    attributes: { 'aria-label': 'Folder' },
  })
  private readonly places = createElement('nav', {
    className: 'places',
    attributes: { 'aria-label': 'Places' },
  })
  private readonly list = createElement('div', {
    className: 'files',
    tabIndex: 0,
    attributes: { role: 'listbox', 'aria-label': 'Files' },
  })
  private readonly preview: HTMLElement
  private readonly nameField = createElement('input', { type: 'text', attributes: { 'aria-label': 'Name' } })
  private readonly filterField = createElement('select', { attributes: { 'aria-label': 'Kind of file' } })
  private readonly confirm: HTMLButtonElement
  private folder: Folder
  private shown: FolderEntry[] = []
  private readonly chosen = new Set<string>()
  /** The index of the entry with the keyboard focus, or -1. `anchor` is the index at which a selected range begins. */
  private current = -1
  private anchor = 0
  private typed = { text: '', at: 0 }

  constructor(
    private readonly task: Task,
    private readonly look: Look,
  ) {
    this.folder = task.folder
    this.confirm = createElement('button', { className: 'primary' }, look.button)
    this.confirm.addEventListener('click', () => void this.finish())
    const cancel = createElement('button', {}, 'Cancel')
    cancel.addEventListener('click', () => this.settle(null))
    const newFolder = createElement('button', {}, 'New Folder')
    newFolder.addEventListener('click', () => this.nameNewFolder())

    this.preview = createElement('div', { className: look.picks === 'folder' ? 'preview none' : 'preview' })
    this.nameField.value = look.name ?? ''
    this.nameField.addEventListener('input', () => this.refreshConfirm())
    this.nameField.addEventListener('keydown', ({ key }) => {
      if (key === 'Enter') void this.finish()
    })
    look.filters.forEach(({ name }, index) =>
      this.filterField.append(createElement('option', { value: String(index) }, name)),
    )
    this.filterField.addEventListener('change', () => this.draw())
    this.list.addEventListener('keydown', (event) => this.onKey(event))

    const dialog = createElement(
      'dialog',
      { className: 'file-dialog', attributes: { 'aria-label': look.title } },
      createElement('h2', {}, look.title),
      look.message && createElement('p', { className: 'detail' }, look.message),
      this.trail,
      this.places,
      this.list,
      this.preview,
      createElement(
        'div',
        { className: 'buttons' },
        look.picks === 'new' && this.nameField,
        look.filters.length > 1 && this.filterField,
        look.createsFolders && newFolder,
        createElement('span', { className: 'gap' }),
        cancel,
        this.confirm,
      ),
    )
    this.close = openModal(dialog, () => this.settle(null))
    this.draw()
    if (look.picks === 'new') {
      this.nameField.focus()
      this.nameField.setSelectionRange(0, this.nameField.value.replace(/\.[^.]*$/, '').length)
    } else {
      this.list.focus()
    }
  }

  private settle(paths: string[] | null): void {
    this.close()
    this.task.onAnswer(paths)
  }

  private async finish(): Promise<void> {
    const paths = this.answer()
    if (!paths) return
    const [path] = paths
    if (this.look.picks === 'new' && (await this.task.ask({ about: 'file-exists', path: path! }))) {
      const message = `Replace "${this.nameField.value}"?`
      const detail = 'A file with this name is there already.'
      const buttons = ['Cancel', 'Replace']
      showMessageBox({ message, detail, buttons }, (button) => {
        if (button === 1) this.settle(paths)
      })
      return
    }
    this.settle(paths)
  }

  /**
   * The paths that the dialog returns. Null while the user can't confirm the dialog, for example because the new file
   * has no name.
   */
  private answer(): string[] | null {
    const chosen = this.shown.filter(({ path }) => this.chosen.has(path))
    if (this.look.picks === 'new') {
      const name = this.nameField.value.trim()
      const ending = this.look.filters[Number(this.filterField.value) || 0]?.extensions[0]
      if (!name || /[/\\]/.test(name)) return null
      return [join(this.folder.path, ending && !/\.[^.]+$/.test(name) ? `${name}.${ending}` : name)]
    }
    if (this.look.picks === 'folder') return [chosen[0]?.path ?? this.folder.path]
    const files = chosen.filter(({ isFolder }) => !isFolder)
    return files.length > 0 ? files.map(({ path }) => path) : null
  }

  private async goTo(path: string): Promise<void> {
    this.folder = (await this.task.ask({ about: 'folder', path })) as Folder
    this.current = -1
    this.chosen.clear()
    this.draw()
    this.list.focus()
  }

  private nameNewFolder(): void {
    const field = createElement('input', {
      value: 'New Folder',
      attributes: { 'aria-label': 'Name of the folder' },
    })
    const row = createElement('div', { className: 'file new' }, createIcon(FOLDER), field)
    this.list.prepend(row)
    field.select()
    field.focus()
    field.addEventListener('keydown', (event) => {
      event.stopPropagation()
      if (event.key === 'Enter') void create()
    })
    field.addEventListener('blur', () => row.remove())
    const create = async () => {
      const name = field.value.trim()
      if (!name) return
      const made = await this.task.ask({ about: 'new-folder', parent: this.folder.path, name })
      if ('problem' in (made as Folder) && !(made as Folder).path) {
        showMessageBox(
          { message: "This folder couldn't be made.", detail: (made as Folder).problem, buttons: ['OK'] },
          () => {},
        )
        return
      }
      this.folder = made as Folder
      this.chosen.clear()
      this.draw()
      this.list.focus()
    }
  }

  private draw(): void {
    const { trail, places, drives, entries, problem, path } = this.folder
    const link = (name: string, target: string, kind = '') => {
      const button = createElement('button', { className: target === path ? `${kind} here` : kind }, name)
      button.addEventListener('click', () => void this.goTo(target))
      return button
    }
    this.trail.replaceChildren(...trail.map(({ name, path: target }) => link(name, target)))
    // Scrolls to the end of a long path, where the name of the open folder is.
    this.trail.scrollLeft = this.trail.scrollWidth
    this.places.replaceChildren(
      ...places.map(({ name, path: target }) => link(name, target)),
      ...drives.map((drive) => link(drive, drive, 'drive')),
    )

    const filter = this.look.filters[Number(this.filterField.value) || 0]
    this.shown = entries.filter(
      ({ isFolder, name }) => isFolder || (this.look.picks !== 'folder' && fits(name, filter)),
    )
    this.list.replaceChildren(...this.shown.map((entry, index) => this.row(entry, index)))
    if (this.shown.length === 0) {
      this.list.append(createElement('p', { className: 'detail' }, problem ?? this.emptyText(filter)))
    }
    this.list.scrollTop = 0
    this.refresh()
  }

  private emptyText(filter: FileFilter | undefined): string {
    if (this.look.picks === 'folder') return 'No folders in here.'
    return filter ? `No ${filter.name.toLowerCase()} in here.` : 'This folder is empty.'
  }

  private row(entry: FolderEntry, index: number): HTMLElement {
    const { name, isFolder, size, modifiedAt } = entry
    const row = createElement(
      'div',
      { className: 'file', id: `file-${index}`, attributes: { role: 'option' } },
      createIcon(isFolder ? FOLDER : PICTURES.test(name) ? PICTURE : FILE),
      createElement('span', { className: 'name', attributes: { title: name } }, name),
      createElement('span', { className: 'fact' }, new Date(modifiedAt).toLocaleDateString()),
      createElement('span', { className: 'fact size' }, isFolder ? '' : sizeText(size)),
    )
    row.addEventListener('click', (event) => this.choose(index, event))
    row.addEventListener('dblclick', () => this.open(entry))
    return row
  }

  private open(entry: FolderEntry): void {
    if (entry.isFolder) void this.goTo(entry.path)
    else void this.finish()
  }

  private choose(
    index: number,
    { shiftKey, ctrlKey, metaKey }: { shiftKey: boolean; ctrlKey: boolean; metaKey: boolean },
  ): void {
    const entry = this.shown[index]
    if (!entry) return
    const adds = this.look.multiple && (ctrlKey || metaKey)
    const spans = this.look.multiple && shiftKey
    if (!adds) this.chosen.clear()
    if (spans) {
      const [from, to] = [Math.min(this.anchor, index), Math.max(this.anchor, index)]
      for (const { path, isFolder } of this.shown.slice(from, to + 1)) if (!isFolder) this.chosen.add(path)
    } else {
      this.anchor = index
      if (adds && this.chosen.has(entry.path)) this.chosen.delete(entry.path)
      else this.chosen.add(entry.path)
    }
    this.current = index
    if (this.look.picks === 'new' && !entry.isFolder) this.nameField.value = entry.name
    this.refresh()
  }

  private onKey(event: KeyboardEvent): void {
    const { key } = event
    const page = Math.max(1, Math.floor(this.list.clientHeight / 34) - 1)
    const steps: Record<string, number> = {
      ArrowDown: this.current + 1,
      ArrowUp: this.current - 1,
      PageDown: this.current + page,
      PageUp: this.current - page,
      Home: 0,
      End: this.shown.length - 1,
    }
    const step = steps[key]
    const entry = this.shown[this.current]
    if (step !== undefined) {
      this.choose(Math.max(0, Math.min(step, this.shown.length - 1)), event)
    } else if (key === 'Enter') {
      if (entry) this.open(entry)
      else void this.finish()
    } else if (key === 'Backspace') {
      const parent = this.folder.trail.at(-2)
      if (parent) void this.goTo(parent.path)
    } else if (key.toLowerCase() === 'a' && (event.ctrlKey || event.metaKey) && this.look.multiple) {
      for (const { path, isFolder } of this.shown) if (!isFolder) this.chosen.add(path)
      this.refresh()
    } else if (key.length === 1 && !event.ctrlKey && !event.metaKey) {
      this.findTyped(key)
    } else {
      return
    }
    event.preventDefault()
  }

  private findTyped(letter: string): void {
    const now = performance.now()
    this.typed = { text: now - this.typed.at < 800 ? this.typed.text + letter : letter, at: now }
    const text = this.typed.text.toLowerCase()
    const index = this.shown.findIndex(({ name }) => name.toLowerCase().startsWith(text))
    if (index >= 0) this.choose(index, { shiftKey: false, ctrlKey: false, metaKey: false })
  }

  private refresh(): void {
    this.shown.forEach(({ path }, index) => {
      const row = this.list.children[index]
      row?.setAttribute('aria-selected', String(this.chosen.has(path)))
      row?.classList.toggle('current', index === this.current)
    })
    const row = this.list.children[this.current]
    row?.scrollIntoView({ block: 'nearest' })
    this.list.setAttribute('aria-activedescendant', row?.id ?? '')
    this.drawPreview(this.shown[this.current])
    this.refreshConfirm()
  }

  private refreshConfirm(): void {
    this.confirm.disabled = this.answer() === null
  }

  private drawPreview(entry: FolderEntry | undefined): void {
    const count = this.chosen.size
    if (!entry || !PICTURES.test(entry.name) || entry.size > PREVIEW_LIMIT) {
      this.preview.replaceChildren()
      return
    }
    const src = `/local-file/${encodeURIComponent(entry.path)}`
    const caption = count > 1 ? `${count} chosen` : entry.name
    this.preview.replaceChildren(
      createElement('img', { src, alt: '', decoding: 'async' }),
      createElement('p', {}, caption),
    )
  }
}

function fits(name: string, filter: FileFilter | undefined): boolean {
  if (!filter || filter.extensions.includes('*')) return true
  return filter.extensions.some((extension) => name.toLowerCase().endsWith(`.${extension.toLowerCase()}`))
}

function join(folder: string, name: string): string {
  const separator = folder.includes('\\') ? '\\' : '/'
  return folder.endsWith(separator) ? folder + name : folder + separator + name
}

function sizeText(bytes: number): string {
  if (bytes < 1000) return `${bytes} B`
  if (bytes < 1_000_000) return `${Math.round(bytes / 1000)} kB`
  return `${(bytes / 1_000_000).toFixed(1)} MB`
}
