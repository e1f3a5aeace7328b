import { readFile, writeFile } from 'node:fs/promises'
import { basename, dirname, isAbsolute, join } from 'node:path'
import type {
  DesktopPaths,
  DesktopWindow,
  MessageBoxOptions,
  OpenDialogOptions,
  PlatformName,
  SaveDialogOptions,
} from '../../desktop'
import type { ChromiumWindows } from '../windows/windows'
import { findMountedDrives, findReachableWindowsDrives } from './drives'
import { createFolder, nearestExistingPath, pathExists, readFolder, type Shortcuts } from './folders'
import type { FileRequest, Folder, Question } from './overlay/messages'
import type { Overlays } from './overlays'
import { findUserFolders, onlyReachable } from './userFolders'

type DialogQuestion = Exclude<Question, { kind: 'menu' }>

/** Message boxes and file dialogs. The windows show them over their pages. */
export class Dialogs {
  private readonly openQuestions = new Set<string>()
  private shortcuts: Shortcuts = { places: [], drives: [] }

  constructor(
    private readonly overlays: Overlays,
    private readonly windows: ChromiumWindows,
    private readonly system: { platform: PlatformName; paths: DesktopPaths },
  ) {}

  async showMessageBox(
    options: MessageBoxOptions,
    owner?: DesktopWindow | null,
  ): Promise<{ response: number }> {
    const answer = await this.askUnlessAlreadyOpen({ kind: 'message', options }, owner)
    return { response: typeof answer === 'number' ? answer : (options.cancelId ?? 0) }
  }

  async showOpenDialog(
    options: OpenDialogOptions,
    owner?: DesktopWindow | null,
  ): Promise<{ canceled: boolean; paths: string[] }> {
    const opensFiles = options.kind === 'file'
    const first = options.defaultPath ?? (opensFiles ? await this.findLastFolder() : undefined)
    const folder = await this.readFirstFolder(first)
    const answer = await this.askUnlessAlreadyOpen({ kind: 'open', options, folder }, owner)
    const paths = Array.isArray(answer) ? answer.map(String) : []
    if (opensFiles && paths[0]) await this.rememberLastFolder(dirname(paths[0]))
    return { canceled: paths.length === 0, paths }
  }

  async showSaveDialog(
    options: SaveDialogOptions,
    owner?: DesktopWindow | null,
  ): Promise<{ canceled: boolean; path: string | null }> {
    const { defaultPath = '' } = options
    const place = isAbsolute(defaultPath) ? dirname(defaultPath) : this.system.paths.downloads
    const folder = await this.readFirstFolder(place)
    const answer = await this.askUnlessAlreadyOpen(
      { kind: 'save', options, folder, name: basename(defaultPath) },
      owner,
    )
    const path = typeof answer === 'string' ? answer : null
    return { canceled: path === null, path }
  }

  /** Answers a request of a file dialog: reads a folder, creates one, or looks for a file. */
  async answerFileRequest(request: FileRequest): Promise<unknown> {
    switch (request.about) {
      case 'folder':
        return readFolder(request.path, this.shortcuts)
      case 'new-folder':
        return readFolder(await createFolder(request.parent, request.name), this.shortcuts)
      case 'file-exists':
        return pathExists(request.path)
    }
  }

  /** The folder from which the user last opened files, stored across restarts. Undefined if it can't be reached. */
  private async findLastFolder(): Promise<string | undefined> {
    const path = await readFile(this.lastFolderFile, 'utf8').catch(() => '')
    const found = path ? await onlyReachable([{ name: '', path }], this.system.paths.home) : []
    return found[0]?.path
  }

  private rememberLastFolder(path: string): Promise<void> {
    return writeFile(this.lastFolderFile, path).catch((error: unknown) =>
      console.warn('[Dialogs] The next file dialog opens in another folder:', error),
    )
  }

  private get lastFolderFile(): string {
    return join(this.system.paths.userData, 'last-opened-folder')
  }

  /**
   * Reads the folder that a new file dialog shows first. Without a `path`, this is the user's Pictures or home folder.
   * Also looks for drives again, because the user may have connected or removed some.
   */
  private async readFirstFolder(path: string | undefined): Promise<Folder> {
    this.shortcuts = await this.findShortcuts()
    const { places } = this.shortcuts
    const usual = places.find(({ name }) => name === 'Pictures') ?? places[0]!
    return readFolder(await nearestExistingPath(path || usual.path), this.shortcuts)
  }

  private async findShortcuts(): Promise<Shortcuts> {
    const { platform, paths } = this.system
    const findPlaces = async () => {
      const found = await Promise.all([findUserFolders(platform, paths.home), findMountedDrives(platform)])
      return onlyReachable(found.flat(), paths.home)
    }
    const [drives, places] = await Promise.all([findReachableWindowsDrives(platform), findPlaces()])
    return { places: [{ name: 'Home', path: paths.home }, ...places], drives }
  }

  /** Shows a dialog. Returns null if the same dialog is already open, for example after a double-click. */
  private async askUnlessAlreadyOpen(
    question: DialogQuestion,
    owner?: DesktopWindow | null,
  ): Promise<unknown> {
    const text = JSON.stringify(question)
    if (this.openQuestions.has(text)) return null
    this.openQuestions.add(text)
    try {
      return await this.askInWindow(question, owner)
    } finally {
      this.openQuestions.delete(text)
    }
  }

  /**
   * Shows the dialog in `owner` if that window is visible, otherwise in another visible window. If no window is
   * visible, a small new one opens for the dialog.
   */
  private async askInWindow(question: DialogQuestion, owner?: DesktopWindow | null): Promise<unknown> {
    const window = this.windows.findVisible(owner)
    if (window) {
      // The window may be minimised or behind another one, for example if the user has chosen "Quit" in the tray.
      window.focus()
      return this.overlays.ask(window, question)
    }
    const size = question.kind === 'message' ? { width: 480, height: 300 } : { width: 860, height: 600 }
    const own = this.windows.createForQuestion(question.options.title ?? 'Orvella', size)
    const answer = await this.overlays.ask(own, question)
    own.close()
    return answer
  }
}
