const SHORT = 3
const LONG = 4
const UNDEFINED = 7

const DIRECTORY_AT = 8

/** Builds the header of an uncompressed TIFF with 8-bit RGB pixels. The pixels must follow at the byte `pixelsAt`. */
export function buildTiffHeader({
  width,
  height,
  pixelsAt,
  profile,
}: {
  width: number
  height: number
  pixelsAt: number
  /** An ICC colour profile. It may be empty. */
  profile: Buffer
}): Buffer {
  // The TIFF format requires the tags in ascending order.
  const fields: [tag: number, type: number, count: number, value: number][] = [
    [256, LONG, 1, width],
    [257, LONG, 1, height],
    [258, SHORT, 3, 0], // where the numbers of bits per channel are stored, set below
    [259, SHORT, 1, 1], // not compressed
    [262, SHORT, 1, 2], // RGB
    [273, LONG, 1, pixelsAt],
    [277, SHORT, 1, 3], // channels
    [278, LONG, 1, height], // all rows in one strip
    [279, LONG, 1, width * height * 3],
  ]
  const valuesAt = DIRECTORY_AT + 2 + (fields.length + 1) * 12 + 4
  fields[2]![3] = valuesAt
  if (profile.length > 0) fields.push([34675, UNDEFINED, profile.length, valuesAt + 6])

  const header = Buffer.alloc(valuesAt + 6 + profile.length)
  header.write('II*\0', 'latin1')
  header.writeUInt32LE(DIRECTORY_AT, 4)
  header.writeUInt16LE(fields.length, DIRECTORY_AT)
  fields.forEach(([tag, type, count, value], index) => {
    const at = DIRECTORY_AT + 2 + index * 12
    header.writeUInt16LE(tag, at)
    header.writeUInt16LE(type, at + 2)
    header.writeUInt32LE(count, at + 4)
    header.writeUInt32LE(value, at + 8)
  })
  for (let channel = 0; channel < 3; channel++) header.writeUInt16LE(8, valuesAt + channel * 2)
  profile.copy(header, valuesAt + 6)
  return header
}
