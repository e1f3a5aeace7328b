import { sourceNames, variationsForSource, originalWorksOfSource, type SourceName } from '../art/sources'
import { worksWithVariations } from '../art/workVariations'
import { works, type Work } from '../art/works'
import { toCollectionImageRow } from './catalogueEntries'
import { newCollection, newNumericId, type Collection, type ImageRow } from './accountState'

/**
 * The collections of somebody who has used Orvella for a while: one with all kinds of pictures, and a very large one.
 */
export const sampleCollections = (origin: string): Collection[] => [
  newCollection({ name: 'On Our Walls', emoji: '🖼️', color: '#4ECDC4', images: picturesOfAllKinds(origin) }),
  newCollection({
    name: 'Five Hundred Favourites',
    emoji: '💛',
    color: '#FFD93D',
    images: fiveHundredPictures(origin),
  }),
]

const isUpright = ({ width, height }: Work) => height > width

/** A dozen pictures: two in mats, a collage, and the rest unchanged. Four of them are in portrait. */
function picturesOfAllKinds(origin: string): ImageRow[] {
  const rowOf = (work: Work) => toCollectionImageRow(work, newNumericId(), origin)
  // The collection contains pictures from every source, because the application loads some sources' pictures directly
  // and others through the image proxy.
  const pick = (source: SourceName, upright: boolean) =>
    originalWorksOfSource(source).find((work) => isUpright(work) === upright)!
  const wide = sourceNames.map((source) => pick(source, false))
  const [first, second, third, ...others] = sourceNames.map((source) => pick(source, true))
  return [
    rowOf(wide[0]!),
    addMatToRow(rowOf(wide[1]!), wide[1]!, origin),
    rowOf(first!),
    createCollageRow([second!, third!], origin),
    ...wide.slice(2).map(rowOf),
    // Adds as many pictures as are needed for a dozen. This depends on the number of sources.
    ...others.slice(0, 9 - wide.length).map(rowOf),
    addMatToRow(rowOf(second!), second!, origin),
  ]
}

function fiveHundredPictures(origin: string): ImageRow[] {
  const variations = sourceNames.flatMap((source) => variationsForSource(source, worksWithVariations, 1))
  return [...works, ...variations]
    .slice(0, 500)
    .map((work) => toCollectionImageRow(work, newNumericId(), origin))
}

/**
 * A mat with four equally wide borders. `rightPct` and `leftPct` are smaller than the others, because they are
 * percentages of the width, and `topPct` and `bottomPct` are percentages of the height.
 */
const mat = {
  enabled: true,
  type: 'bevel',
  color: '#f3efe6',
  topPct: 10,
  rightPct: 5.625,
  bottomPct: 10,
  leftPct: 5.625,
  linked: true,
}

const mattedThumbnailUrl = (pictures: Work[], origin: string) =>
  `${origin}/framed/${pictures.map(({ id }) => id).join('+')}.jpg`

function addMatToRow(row: ImageRow, work: Work, origin: string): ImageRow {
  const thumb = mattedThumbnailUrl([work], origin)
  const { urls } = row.image_metadata as { urls: object }
  return {
    ...row,
    variant_key: `frame-mat:${work.id}`,
    thumbnail_url: thumb,
    image_metadata: {
      ...row.image_metadata,
      urls: { ...urls, thumb },
      recipe: { recipeVersion: 1, orientationMode: 'landscape', mat },
    },
  }
}

/**
 * Creates a collage as an account stores it: with a thumbnail and a recipe, but without a full-size picture. To show
 * the collage on a TV, the application renders it from the recipe.
 */
function createCollageRow(pictures: Work[], origin: string): ImageRow {
  const url = mattedThumbnailUrl(pictures, origin)
  const key = `collage:${pictures.map(({ id }) => id).join('+')}`
  const cells = pictures.map((work) => {
    const {
      image_id: id,
      image_source: source,
      image_metadata: known,
    } = toCollectionImageRow(work, '', origin)
    return { source, id, image: { id, image_id: id, source, title: work.title, urls: known.urls } }
  })
  return {
    id: newNumericId(),
    image_id: key,
    image_source: 'collage',
    variant_key: key,
    image_url: url,
    thumbnail_url: url,
    image_metadata: {
      urls: { thumb: url, regular: url, full: url },
      recipe: {
        recipeVersion: 1,
        kind: 'collage',
        orientationMode: 'landscape',
        collage: { templateId: 'two-up', gutterPct: 4, mat },
        cells,
      },
    },
  }
}
