import { mkdir } from 'node:fs/promises'
import { join } from 'node:path'
import type { Host } from '../host'
import { getImagesInFolderOrEmptyList } from '../storage/folderImages'
import type { Handlers } from './registry'

export const fileHandlers = ({ desktop, files, library, errorLog, configuration }: Host): Handlers => ({
  'file.saveToLibrary': (_context, imagePath, saveFolder) => files.copyPictureToFolder(imagePath, saveFolder),
  'file.showSaveDialog': (_context, defaultPath) => files.showSaveDialog(defaultPath),
  'file.readAsDataURL': async (_context, filePath) => {
    try {
      return await files.readAsDataURL(filePath)
    } catch (error) {
      errorLog.captureError(error, { scope: 'file.readAsDataURL', filePath })
      throw error
    }
  },
  'file.selectFolder': () => files.selectSaveFolder(),
  'file.selectImage': () => files.selectImage(),
  'file.selectImages': () => files.selectImages(),
  'file.copyToTemp': async (_context, filePath) =>
    files.copyToTemp(await library.currentPathOrGivenPath(filePath)),
  'file.writeTempFromBytes': (_context, name, data) => files.writeTempFromBytes(name, data),
  'file.deleteTemp': (_context, filePath) => files.deleteTemp(filePath),
  'file.openFolder': (_context, folderPath) => desktop.openPath(folderPath),
  'file.getImagesInFolder': (_context, folderPath) => getImagesInFolderOrEmptyList(files, folderPath),
  'file.getDownloadsPath': async () => {
    const { downloads } = desktop.paths
    // The library of a development build is separate from that of the installed application.
    const folder = configuration.developmentMode ? join(downloads, 'Orvella Dev') : downloads
    // The window suggests this folder for saving pictures, so it must exist. Some systems create the Downloads folder
    // only at the first download.
    await mkdir(folder, { recursive: true })
    return folder
  },
})
