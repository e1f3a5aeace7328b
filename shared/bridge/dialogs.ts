/** Types for the system's dialogs and context menus. */

export type DialogType = 'none' | 'info' | 'question' | 'warning' | 'error'

export interface ConfirmOptions {
  title?: string
  message?: string
  detail?: string
  buttons?: string[]
  defaultId?: number
  cancelId?: number
  type?: DialogType
  noLink?: boolean
}

export interface MessageOptions extends ConfirmOptions {
  attachToWindow?: boolean
}

export type ContextMenuItem = { type: 'separator' } | { id: string; label: string; enabled?: boolean }
