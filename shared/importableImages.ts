/** The extensions of the photos that users can import. Browsers on Windows save some JPEG files as "jfif". */
export const importableImageExtensions = ['jpg', 'jpeg', 'jfif', 'png', 'webp', 'heic', 'heif', 'tiff', 'tif']
