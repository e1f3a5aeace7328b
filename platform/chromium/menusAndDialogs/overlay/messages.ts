import type { MenuItem, MessageBoxOptions, OpenDialogOptions, SaveDialogOptions } from '../../../desktop'

// The messages between the host and the overlay in each page. They are sent as JSON over a web socket.

/** A menu item without its action. `findItemByIndexPath` finds the original item by `key`. */
export interface DrawnItem extends Pick<MenuItem, 'type' | 'label' | 'enabled' | 'checked' | 'accelerator'> {
  key: string
  submenu?: DrawnItem[]
}

/** A dialog or a context menu that the host asks the page to show. The page replies with the user's choice. */
export type Question =
  | { kind: 'message'; options: MessageBoxOptions }
  | { kind: 'menu'; items: DrawnItem[] }
  | { kind: 'open'; options: OpenDialogOptions; folder: Folder }
  | { kind: 'save'; options: SaveDialogOptions; folder: Folder; name: string }

export interface Folder {
  path: string
  /** The folders from the root down to this one. */
  trail: { name: string; path: string }[]
  entries: FolderEntry[]
  /** Folders that the user often needs, such as Pictures and Downloads. */
  places: { name: string; path: string }[]
  /** The reachable drives on Windows, where no folder contains all drives. Empty on other systems. */
  drives: string[]
  /** The reason why the folder can't be read, as a text for the user. Missing if the folder can be read. */
  problem?: string
}

export interface FolderEntry {
  name: string
  path: string
  isFolder: boolean
  size: number
  modifiedAt: number
}

/** A request that the overlay sends to the host. */
export type OverlayRequest = FileRequest | { about: 'tray-menu' }

export type FileRequest =
  | { about: 'folder'; path: string }
  | { about: 'new-folder'; parent: string; name: string }
  | { about: 'file-exists'; path: string }

export type ToOverlay =
  | { type: 'menu'; items: DrawnItem[]; hasTray: boolean }
  | { type: 'question'; id: number; question: Question }
  /** Closes a dialog or a context menu whose answer isn't needed any more. */
  | { type: 'withdraw'; id: number }
  | { type: 'reply'; id: number; value: unknown }
  /**
   * Orvella can't close tabs in the user's own browser. So if the window of this tab was closed, the tab must show the
   * newest window instead.
   */
  | { type: 'move' }

export type FromOverlay =
  | { type: 'loaded' }
  /** The user may have moved or resized the window. */
  | { type: 'moved' }
  | { type: 'answer'; id: number; value: unknown }
  | { type: 'request'; id: number; request: OverlayRequest }
  /** The user has chosen an item of the window's menu, or pressed its keyboard shortcut. */
  | { type: 'choose'; key: string }
  /** A link or script wants to open another site or a new window. */
  | { type: 'outside'; address: string }
