import { isAbsolute } from 'node:path'
import { openWebMailOrEditorLink } from '../desktop/openLink'
import type { Host } from '../host'
import type { Handlers } from './registry'

export const shellHandlers = ({ desktop }: Host): Handlers => ({
  'shell.openExternal': (_context, url) => openWebMailOrEditorLink(desktop, url),
  'shell.showItemInFolder': (_context, filePath) => {
    if (typeof filePath !== 'string' || !isAbsolute(filePath)) throw new Error('Invalid file path')
    desktop.showItemInFolder(filePath)
    return true
  },
})
