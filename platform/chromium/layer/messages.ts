import type { MenuItem, MessageBoxOptions, OpenDialogOptions, SaveDialogOptions } from '../../desktop'

/** What the layer over a page and the desktop tell each other, as JSON over a socket of their own. */

/** An item without its action; `key` leads back to it. */
export interface DrawnItem extends Pick<MenuItem, 'type' | 'label' | 'enabled' | 'checked' | 'accelerator'> {
  key: string
  submenu?: DrawnItem[]
}

export type Question =
  | { kind: 'message'; options: MessageBoxOptions }
  | { kind: 'menu'; items: DrawnItem[] }
  | { kind: 'open'; options: OpenDialogOptions; folder: Folder }
  | { kind: 'save'; options: SaveDialogOptions; folder: Folder; name: string }

export interface Folder {
  path: string
  /** From the root down to this one. */
  trail: { name: string; path: string }[]
  entries: FolderEntry[]
  /** Where people keep their pictures and files. */
  places: { name: string; path: string }[]
  /** Of Windows, where no folder leads from one to another. */
  drives: string[]
  /** Why it can't be looked into. */
  problem?: string
}

export interface FolderEntry {
  name: string
  path: string
  isFolder: boolean
  size: number
  modifiedAt: number
}

/** What the layer asks the desktop while a dialog is open. */
export type LayerRequest =
  | { about: 'folder'; path: string }
  | { about: 'new-folder'; parent: string; name: string }
  | { about: 'file-exists'; path: string }
  | { about: 'tray-menu' }

export type ToLayer =
  | { type: 'menu'; items: DrawnItem[]; hasTray: boolean }
  | { type: 'question'; id: number; question: Question }
  /** Nobody waits for the answer any more. */
  | { type: 'withdraw'; id: number }
  | { type: 'reply'; id: number; value: unknown }
  /** This window is closed; another one has taken its place. */
  | { type: 'move' }

export type FromLayer =
  | { type: 'loaded' }
  | { type: 'moved' }
  | { type: 'answer'; id: number; value: unknown }
  | { type: 'request'; id: number; request: LayerRequest }
  | { type: 'choose'; key: string }
  | { type: 'outside'; address: string }
