import type { Host } from '../host'
import type { Handlers } from './registry'

export const imageHandlers = ({ pictures, panelFiles, tvFiles, library, errorLog }: Host): Handlers => {
  /** If the work on a picture fails, writes the error and the picture's path to the error log. */
  const withFailureLogged = async <T>(scope: string, imagePath: string, work: Promise<T>): Promise<T> => {
    try {
      return await work
    } catch (error) {
      errorLog.captureError(error, { scope, imagePath })
      throw error
    }
  }
  return {
    'image.download': (_context, url, dimensions, saveFolder) =>
      pictures.downloadAndResizeToFill(url, dimensions, saveFolder),
    'image.downloadOriginal': (_context, url, saveFolder) => pictures.downloadOriginal(url, saveFolder),
    'image.crop': (_context, imagePath, cropData, saveFolder) =>
      pictures.cropAndDeleteSource(imagePath, cropData, saveFolder),
    'image.resize': (_context, imagePath, dimensions, saveFolder) =>
      pictures.resizeToFillAndDeleteSource(imagePath, dimensions, saveFolder),
    'image.frameForPanel': (_context, tempFile, recipe, options) =>
      panelFiles.frameAndAlwaysDeleteSource(tempFile, recipe, options),
    'image.renderForFrame': (_context, imagePath, options, saveFolder) =>
      pictures.renderForPanelAndDeleteSource(imagePath, options, saveFolder),
    'image.renderCollage': (_context, options, saveFolder) =>
      pictures.renderCollageAndDeleteSources(options, saveFolder),
    'image.renderCollageRecipe': (_context, recipe) => panelFiles.makeForPanel({ recipe }),
    'image.fitToTv': (_context, tempFile, picture, orientation) =>
      tvFiles.fitTempFile(tempFile, picture, { orientation }),
    'image.getAutoCropPct': (_context, imagePath, orientationMode) =>
      pictures.getAutoCropPct(imagePath, orientationMode),
    'image.getDimensions': (_context, imagePath) =>
      withFailureLogged(
        'getImageDimensions',
        imagePath,
        // Finds the picture's current path first: paths in a collage are outdated after the library has moved.
        library.currentPathOrGivenPath(imagePath).then((path) => pictures.getUprightDimensions(path)),
      ),
    'image.createThumbnail': (_context, imagePath, maxEdge) =>
      withFailureLogged(
        'createThumbnailBase64',
        imagePath,
        pictures.createThumbnailBase64(imagePath, maxEdge),
      ),
    'image.exportForUpload': (_context, imagePath) =>
      withFailureLogged('exportForUploadBase64', imagePath, pictures.exportWithoutMetadataBase64(imagePath)),
    'image.exportPartForUpload': (_context, imagePath, cropData, dimensions) =>
      withFailureLogged(
        'exportPartForUploadBase64',
        imagePath,
        pictures.exportPartWithoutMetadataBase64(imagePath, cropData, dimensions),
      ),
  }
}
