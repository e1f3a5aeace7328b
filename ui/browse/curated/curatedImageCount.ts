/**
 * The account server has several kinds of curated collections. Each has the number of pictures in one of these fields.
 * If a record has several of them, the first in this list counts.
 */
const countFields = [
  'imageCount',
  'imagesCount',
  'images_count',
  'photoCount',
  'photosCount',
  'photos_count',
  'totalImages',
  'total_images',
  'totalPhotos',
  'total_photos',
  'count',
]

/** The number of pictures in a collection. Null if the record has neither this number nor a list of the pictures. */
export function curatedImageCount(record: object): number | null {
  const fields = record as Record<string, unknown>
  const count = countFields.map((name) => fields[name]).find(isFiniteNumber)
  const pictures = [fields.images, fields.results].find(Array.isArray)
  return count ?? pictures?.length ?? null
}

const isFiniteNumber = (value: unknown): value is number => Number.isFinite(value)
