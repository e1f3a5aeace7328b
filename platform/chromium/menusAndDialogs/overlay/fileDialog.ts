/*
 * Draws the dialogs for opening files, choosing a folder and saving a file, all with one class
 * whose `picks` setting decides what is listed and returned. The dialog has no access to the disk:
 * it sends requests through `ask`, and each folder it gets replaces the old one and redraws the
 * links and files. Rows, keys and buttons change the shared `FileSelection`, after which
 * `showSelection` updates the rows, the preview and the main button. The result goes to `onAnswer`
 * as paths, or as null if the user cancels.
 */
import type { FileFilter, OpenDialogOptions, SaveDialogOptions } from '../../../desktop'
import { createElement } from './element'
import {
  createFileRow,
  createFolderFieldRow,
  createPreviewElementsIfPicture,
  createThumbnailLoader,
} from './fileElements'
import { FileSelection, type ModifierKeys } from './fileSelection'
import { matchesAccelerator } from './menuShortcuts'
import type { Folder, FolderEntry, OverlayRequest } from './messages'
import { drawMessageBox } from './messageBox'
import { isMac, shortcutLabel } from './menu'
import { openModal } from './modal'

/** The key in the local storage for the order that the user last chose for the files. */
const orderKey = 'fileDialog.order'

/**
 * The answer depends on the request's `about`, so callers have to cast or test it themselves.
 */
type Ask = (request: OverlayRequest) => Promise<unknown>

/**
 * `folder` is only the first folder shown. `onAnswer` gets null if the user cancels.
 */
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

/**
 * With `picks` set to "file", the dialog returns chosen files. With "folder", it lists only
 * folders and returns one. With "new", it returns one path, made from the open folder and the name
 * field, which `name` fills at first.
 */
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
  /**
   * A field with the function from `openModal`, not a method, so that it can be handed out without
   * its object.
   */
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
  /**
   * Has to stay below `list`, because fields are initialized in order and this one needs the list.
   */
  private readonly showThumbnailIfPicture = createThumbnailLoader(this.list)
  private readonly preview: HTMLElement
  private readonly nameField = createElement('input', { type: 'text', attributes: { 'aria-label': 'Name' } })
  private readonly filterField = createElement('select', { attributes: { 'aria-label': 'Kind of file' } })
  private readonly orderField = createElement(
    'select',
    { attributes: { 'aria-label': 'Order' } },
    createElement('option', { value: 'name' }, 'By name'),
    createElement('option', { value: 'newest' }, 'Newest first'),
  )
  /** Says how to choose several files, or how many are chosen. */
  private readonly countOrHint = createElement('span', { className: 'gap detail' })
  private readonly confirm: HTMLButtonElement
  private folder: Folder
  /**
   * How many folders the user has opened so far. If reading a folder takes long, this number shows whether the user has
   * opened another one meanwhile.
   */
  private visits = 0
  /** Opens the folder that the user types above the files. Null while there is no text field for it. */
  private openTypedFolder: (() => void) | null = null
  private readonly selection: FileSelection

  constructor(
    private readonly task: Task,
    private readonly look: Look,
  ) {
    this.folder = task.folder
    this.selection = new FileSelection(look.multiple)
    this.confirm = createElement('button', { className: 'primary' }, look.button)
    this.confirm.addEventListener('click', () => void this.onConfirm())
    // Keeps the focus in the text field above the files, which disappears when it loses the focus.
    this.confirm.addEventListener('mousedown', (event) => event.preventDefault())
    const cancel = createElement('button', {}, 'Cancel')
    cancel.addEventListener('click', () => this.settle(null))
    const newFolder = createElement('button', {}, 'New Folder')
    newFolder.addEventListener('click', () => this.askForNewFolder())

    this.preview = createElement('div', { className: look.picks === 'folder' ? 'preview none' : 'preview' })
    this.nameField.value = look.name ?? ''
    this.nameField.addEventListener('input', () => this.updateConfirmButton())
    this.nameField.addEventListener('keydown', ({ key }) => {
      if (key === 'Enter') void this.onConfirm()
    })
    // The value of an option is the filter's index, which `pathsToReturn` and `drawFiles` use to
    // find the filter again. Without filters, the index falls back to 0 and finds none, so all
    // files are listed.
    look.filters.forEach(({ name }, index) =>
      this.filterField.append(createElement('option', { value: String(index) }, name)),
    )
    this.filterField.addEventListener('change', () => this.drawFiles())
    // Anything else in the storage, or nothing at all, means the order by name.
    this.orderField.value = localStorage.getItem(orderKey) === 'newest' ? 'newest' : 'name'
    this.orderField.addEventListener('change', () => {
      localStorage.setItem(orderKey, this.orderField.value)
      this.drawFiles()
    })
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
        look.picks === 'file' && this.orderField,
        look.createsFolders && newFolder,
        this.countOrHint,
        cancel,
        this.confirm,
      ),
    )
    this.list.classList.toggle('with-thumbnails', look.picks === 'file')
    // Comes before drawing and focusing, because scroll positions and the focus need elements that
    // are on the page.
    this.close = openModal(dialog, () => this.settle(null))
    this.draw()
    if (look.picks === 'new') {
      this.nameField.focus()
      // Selects the name without its ending, so that typing keeps the ending: in
      // "photo.final.jpg", the first 11 characters, "photo.final", are selected.
      this.nameField.setSelectionRange(0, this.nameField.value.replace(/\.[^.]*$/, '').length)
    } else {
      this.list.focus()
    }
  }

  /**
   * Closes first, so the dialog no longer covers the page when `onAnswer` runs.
   */
  private settle(paths: string[] | null): void {
    this.close()
    this.task.onAnswer(paths)
  }

  /**
   * Runs for the main button, for Enter and for a double click on a file. The order matters: a
   * field above the files comes first, then a chosen folder, which is opened, and only then are
   * paths returned.
   */
  private async onConfirm(): Promise<void> {
    if (this.openTypedFolder) return this.openTypedFolder()
    const folder = this.folderToOpen
    if (folder) return this.goTo(folder.path)
    const paths = this.pathsToReturn()
    if (!paths) return
    const [path] = paths
    // Only a new file can overwrite another one. The dialog stays open behind the question, so
    // "Cancel" (button 0) leads back to it, and "Replace" (button 1) returns the paths found
    // above.
    if (this.look.picks === 'new' && (await this.task.ask({ about: 'file-exists', path: path! }))) {
      const message = `Replace "${this.nameField.value}"?`
      const detail = 'A file with this name is there already.'
      const buttons = ['Cancel', 'Replace']
      drawMessageBox({ message, detail, buttons }, (button) => {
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
  private pathsToReturn(): string[] | null {
    const { chosen } = this.selection
    if (this.look.picks === 'new') {
      const name = this.nameField.value.trim()
      // Adds the chosen filter's first extension, but only to a name without an ending: with "jpg"
      // and "jpeg", "beach" becomes "beach.jpg", while "beach.png" stays as it is.
      const ending = this.look.filters[Number(this.filterField.value) || 0]?.extensions[0]
      // A slash or backslash in the name would lead to another folder than the one shown.
      if (!name || /[/\\]/.test(name)) return null
      return [join(this.folder.path, ending && !/\.[^.]+$/.test(name) ? `${name}.${ending}` : name)]
    }
    // Without a choice, the open folder itself is the answer, so this kind of dialog can be
    // confirmed at any time.
    if (this.look.picks === 'folder') return [chosen[0]?.path ?? this.folder.path]
    // Folders among the chosen entries are dropped. If nothing else is chosen, null lets
    // `folderToOpen` take over.
    const files = chosen.filter(({ isFolder }) => !isFolder)
    return files.length > 0 ? files.map(({ path }) => path) : null
  }

  /** The chosen folder, if the user wants files. The dialog's button then opens this folder. */
  private get folderToOpen(): FolderEntry | undefined {
    if (this.look.picks !== 'file' || this.pathsToReturn()) return undefined
    return this.selection.chosen[0]
  }

  private async goTo(path: string): Promise<void> {
    // If the user opens A and then B, their visits are 1 and 2. A late answer for A finds `visits`
    // at 2 and is ignored.
    const visit = ++this.visits
    const folder = (await this.task.ask({ about: 'folder', path })) as Folder
    // A sleeping drive can take so long that the user has opened another folder in the meantime.
    if (visit === this.visits) this.openFolder(folder)
  }

  private openFolder(folder: Folder): void {
    this.folder = folder
    // Redrawing removes a field above the files along with the old rows. Its action has to go too,
    // or the main button would stay enabled and use it.
    this.openTypedFolder = null
    this.selection.clear()
    this.draw()
    this.list.focus()
  }

  private askForNewFolder(): void {
    const field = createElement('input', {
      value: 'New Folder',
      attributes: { 'aria-label': 'Name of the folder' },
    })
    const create = async (name: string) => {
      const request = { about: 'new-folder', parent: this.folder.path, name } as const
      const made = (await this.task.ask(request)) as Folder
      // An answer without a path means failure, and its `problem` tells the user why. The dialog
      // then stays in the open folder.
      if (made.path) return this.openFolder(made)
      const message = "This folder couldn't be made."
      drawMessageBox({ message, detail: made.problem, buttons: ['OK'] }, () => {})
    }
    this.showFieldAboveFiles(field, (name) => void create(name))
  }

  /**
   * Lets the user type the address of a folder on another computer or a NAS. On Windows, such a folder is only listed
   * among the drives if the user has given it a drive letter.
   */
  private askForNetworkFolder(): void {
    const field = createElement('input', {
      placeholder: '\\\\computer\\folder',
      attributes: { 'aria-label': 'Address of the network folder' },
    })
    // Accepts the address with or without leading slashes: both `nas\photos` and `\\nas\photos`
    // lead to `\\nas\photos`.
    this.showFieldAboveFiles(field, (address) => void this.goTo(`\\\\${address.replace(/^[\\/]+/, '')}`))
  }

  /**
   * Calls `openFolder` with the field's text when the user presses Enter or clicks the dialog's button, unless the
   * field is empty.
   */
  private showFieldAboveFiles(field: HTMLInputElement, openFolder: (text: string) => void): void {
    const row = createFolderFieldRow(field)
    const open = () => {
      const text = field.value.trim()
      if (text) openFolder(text)
    }
    this.list.prepend(row)
    field.select()
    field.focus()
    field.addEventListener('keydown', (event) => {
      // The field is inside the list, whose `onKey` would otherwise take letters as a search for a
      // file and Backspace as the way to the parent folder.
      event.stopPropagation()
      if (event.key === 'Enter') open()
    })
    // The field lasts as long as it has the focus. This is why a press on the main button must not
    // take the focus away: the action would be gone before the click.
    field.addEventListener('blur', () => {
      row.remove()
      this.openTypedFolder = null
      this.updateConfirmButton()
    })
    // While this is set, the main button is enabled, even if no file is chosen, and runs `open`.
    this.openTypedFolder = open
    this.updateConfirmButton()
  }

  private draw(): void {
    this.drawLinks()
    this.drawFiles()
  }

  /** Draws the buttons that lead to other folders. */
  private drawLinks(): void {
    const { trail, places, drives, path } = this.folder
    const link = (name: string, target: string, kind = '') => {
      const button = createElement('button', { className: target === path ? `${kind} here` : kind }, name)
      button.addEventListener('click', () => void this.goTo(target))
      return button
    }
    this.trail.replaceChildren(...trail.map(({ name, path: target }) => link(name, target)))
    // Scrolls to the end of a long path, where the name of the open folder is.
    this.trail.scrollLeft = this.trail.scrollWidth
    const network = createElement('button', { className: 'drive' }, 'Network')
    network.addEventListener('click', () => this.askForNetworkFolder())
    this.places.replaceChildren(
      ...places.map(({ name, path: target }) => link(name, target)),
      ...drives.map((drive) => link(drive, drive, 'drive')),
      ...(drives.length > 0 ? [network] : []),
    )
  }

  private drawFiles(): void {
    const { entries, problem } = this.folder
    const filter = this.look.filters[Number(this.filterField.value) || 0]
    // Folders stay in the list whatever the filter is, because the user may need to go through
    // them to reach a file.
    const listed = entries.filter(
      ({ isFolder, name }) => isFolder || (this.look.picks !== 'folder' && matchesFilter(name, filter)),
    )
    // Only a dialog for files has the field for the order, so the others ignore the stored choice
    // and stay sorted by name.
    const isNewestFirst = this.look.picks === 'file' && this.orderField.value === 'newest'
    // `toSorted` makes a copy. The folder's own entries stay sorted by name, so the user can
    // switch back without reading the folder again.
    this.selection.showEntries(isNewestFirst ? listed.toSorted(foldersThenNewestFiles) : listed)
    // The rows follow `selection.entries`, not `folder.entries`. `choose` and `showSelection` rely
    // on a row and its entry having the same index.
    this.list.replaceChildren(...this.selection.entries.map((entry, index) => this.createRow(entry, index)))
    if (this.selection.entries.length === 0) {
      this.list.append(createElement('p', { className: 'detail' }, problem ?? this.emptyText(filter)))
    }
    this.list.scrollTop = 0
    this.showSelection()
  }

  private emptyText(filter: FileFilter | undefined): string {
    if (this.look.picks === 'folder') return 'No folders in here.'
    return filter ? `No ${filter.name.toLowerCase()} in here.` : 'This folder is empty.'
  }

  private createRow(entry: FolderEntry, index: number): HTMLElement {
    const row = createFileRow(entry, `file-${index}`)
    if (this.look.picks === 'file') this.showThumbnailIfPicture(entry, row)
    row.addEventListener('click', (event) => this.choose(index, event))
    // Browsers send `click` before `dblclick`, so the entry has already gone through `choose` when
    // `open` runs.
    row.addEventListener('dblclick', () => this.open(entry))
    return row
  }

  private open(entry: FolderEntry): void {
    if (entry.isFolder) void this.goTo(entry.path)
    else void this.onConfirm()
  }

  private choose(index: number, keys?: ModifierKeys): void {
    const entry = this.selection.entries[index]
    // The index can miss, for example when an arrow key is pressed in an empty folder. Nothing
    // changes then.
    if (!entry) return
    this.selection.choose(index, keys)
    // Choosing an existing file suggests its name for the new one. Confirming it unchanged leads
    // to the question about replacing the file.
    if (this.look.picks === 'new' && !entry.isFolder) this.nameField.value = entry.name
    this.showSelection()
  }

  private onKey(event: KeyboardEvent): void {
    const { key } = event
    const { current, currentEntry, entries } = this.selection
    const rowHeight = this.list.firstElementChild?.clientHeight || 34
    // A page is one row less than fits, so that one row stays in view: a list of 340 pixels with
    // rows of 34 moves by 9. Even a very low list moves by at least one row.
    const page = Math.max(1, Math.floor(this.list.clientHeight / rowHeight) - 1)
    const steps: Record<string, number> = {
      ArrowDown: current + 1,
      ArrowUp: current - 1,
      PageDown: current + page,
      PageUp: current - page,
      Home: 0,
      End: entries.length - 1,
    }
    const step = steps[key]
    if (step !== undefined) {
      // Stops at both ends: with 5 entries, a step from 3 to 12 chooses 4, the last one.
      this.choose(Math.max(0, Math.min(step, entries.length - 1)), event)
    } else if (key === 'Enter') {
      if (currentEntry) this.open(currentEntry)
      else void this.onConfirm()
    } else if (key === 'Backspace') {
      // The trail ends with the open folder, so the one before it is the parent. At the root there
      // is none, and the key does nothing.
      const parent = this.folder.trail.at(-2)
      if (parent) void this.goTo(parent.path)
    } else if (this.look.multiple && matchesAccelerator(event, 'CmdOrCtrl+A')) {
      this.selection.chooseAllFiles()
      // `chooseAllFiles` changes only the selection, so the rows and the count have to be updated
      // here.
      this.showSelection()
    } else if (key.length === 1 && !event.ctrlKey && !event.metaKey) {
      // Keys that type a character have a name of one character, unlike "Tab" or "Escape".
      // Shortcuts with Ctrl or Cmd are left to the browser.
      this.choose(this.selection.findByTyping(key))
    } else {
      return
    }
    // Keys handled above must not also scroll the list. The others have returned already and keep
    // their usual effect.
    event.preventDefault()
  }

  private showSelection(): void {
    const { current, currentEntry, entries, chosen } = this.selection
    entries.forEach((entry, index) => {
      const row = this.list.children[index]
      row?.setAttribute('aria-selected', String(this.selection.isChosen(entry)))
      row?.classList.toggle('current', index === current)
    })
    const row = this.list.children[current]
    row?.scrollIntoView({ block: 'nearest' })
    // The focus stays on the list, so this attribute tells screen readers which row is current.
    this.list.setAttribute('aria-activedescendant', row?.id ?? '')
    this.preview.replaceChildren(...(currentEntry ? createPreviewElementsIfPicture(currentEntry) : []))
    if (this.look.multiple) {
      this.countOrHint.textContent =
        chosen.length > 1
          ? `${chosen.length} chosen`
          : `To choose several, hold ${isMac ? '⌘' : 'Ctrl'}. For all, press ${shortcutLabel('CmdOrCtrl+A')}.`
    }
    this.updateConfirmButton()
  }

  private updateConfirmButton(): void {
    // These are the three cases that `onConfirm` handles. A new case there has to be added here,
    // too, or the button stays disabled for it.
    this.confirm.disabled = this.pathsToReturn() === null && !this.folderToOpen && !this.openTypedFolder
  }
}

/** Keeps the order of the folders, which are sorted by name. */
const foldersThenNewestFiles = (a: FolderEntry, b: FolderEntry) =>
  Number(b.isFolder) - Number(a.isFolder) || (a.isFolder ? 0 : b.modifiedAt - a.modifiedAt)

/**
 * Ignores case and needs the dot: "jpg" matches "IMG_1.JPG", but not "myjpg". The extension "*"
 * matches every name.
 */
function matchesFilter(name: string, filter: FileFilter | undefined): boolean {
  if (!filter || filter.extensions.includes('*')) return true
  return filter.extensions.some((extension) => name.toLowerCase().endsWith(`.${extension.toLowerCase()}`))
}

/**
 * Runs in the page, without Node's `path`, so the folder itself shows which separator to use:
 * `C:\` and "a.jpg" give `C:\a.jpg`, and `/home/ada` gives `/home/ada/a.jpg`.
 */
function join(folder: string, name: string): string {
  const separator = folder.includes('\\') ? '\\' : '/'
  return folder.endsWith(separator) ? folder + name : folder + separator + name
}
