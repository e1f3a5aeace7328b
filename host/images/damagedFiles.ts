import { messageOf } from '../../shared/messageOf'

/** What the decoders say about incomplete or damaged files. */
const damage = /premature end|corrupt|libpng read error|(tiff|webp)2vips:|gifload:|heif:/i

/**
 * Replaces a decoder's error about a damaged file with the general error for unreadable files. Returns other errors
 * unchanged.
 */
export const replaceDamagedFileError = (error: unknown): unknown =>
  damage.test(messageOf(error))
    ? new Error('Input file contains unsupported image format', { cause: error })
    : error
