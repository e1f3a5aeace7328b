import { savedSession, sessionReport } from './account'
import { chosenPhotoInItsSlot, generateToRecap } from './aiArt'
import { addingAPageOfArt, changingTheColumns, redrawnArt } from './artGrid'
import { runNowWithALargePicture, startWithLargeAutomations, wizardWithManyPictures } from './automations'
import { batchOfLargePictures } from './batch'
import { assistantSearch, chatBegins, pictureAsText } from './assistant'
import { filesAndRowsAsOneList } from './collections'
import { drawnWhileADividerMoves, editorWithManyPhotos } from './collage'
import { collectionToASlowTv, redrawnByASync } from './collectionSync'
import { NoDisplayError, type Comparison } from './compare'
import { firstFrameWithoutServer } from './firstFrame'
import { keyInTheSearchBox, redrawnRows, usableFrame } from './frame'
import { addingPhotos, listingCollections, recordsOfASyncedPicture, statesOfCollections } from './library'
import { memoryAfterAMonth } from './memory'
import { previewsOfAnImport } from './photos'
import { picturesForThePanel } from './pictures'
import { filterOfALargeChart } from './popular'
import { closedWindow } from './rest'
import { firstFoundPictures } from './search'
import { marksAfterASend, marksBesideManySentPieces, newPictureToTheTv, writtenForOneSend } from './sending'
import { startWithALargeStore } from './start'
import { smallWritesBesideManyPieces } from './store'
import { pinchBesideCss } from './thumbnails'
import { windowFromTheTray } from './tray'
import { firstPicturesOfManyPieces, keptThumbnails, redrawnTiles } from './tvArt'
import { connectingToPairedTv, largeLibraryWhileOthersWait, pictureOverSideSocket } from './tvLink'
import { updateToDisk } from './updates'
import { photoAcrossAWall, redrawnTvsOfADrag, sceneOfSixTvs } from './walls'
import { commandToFirstPaint, pictureToThePage, requestThereAndBack } from './window'

interface Row extends Comparison {
  subject: string
  atMost: number
  /** The unit, if it isn't milliseconds. */
  unit?: string
}

const one = (subject: string, atMost: number, measure: () => Promise<Comparison>, unit?: string) => ({
  subject,
  measure: async (): Promise<Row[]> => [{ subject, atMost, unit, ...(await measure()) }],
})

/** Everything that is measured. The number after each name is the limit, as a multiple of the baseline. */
const subjects: { subject: string; measure(): Promise<Row[]> }[] = [
  one('a request from the window to the host', 2, requestThereAndBack),
  one('a picture of 5 MB from disk to the page', 1.3, pictureToThePage),
  one('from the command to the first painted window', 1.1, commandToFirstPaint),
  one('the frame of the window without an account server', 1.2, firstFrameWithoutServer),
  one('the frame of the window, ready to use', 3, usableFrame),
  one('a key in the search box with 1,000 artists, not 10', 1.5, keyInTheSearchBox),
  one('rows of the sidebar rendered again after changes', 1, redrawnRows, 'rows'),
  one('start with a store of 5,000 pieces', 1.2, startWithALargeStore),
  one('start with ten automations of 500 pictures', 1.2, startWithLargeAutomations),
  one('600 small writes into a store of 5,000 pieces', 1.5, smallWritesBesideManyPieces),
  one('reporting a new session to the host', 1.2, sessionReport),
  one('saving the session', 1.5, savedSession),
  one('a list of 2,000 pieces while others wait', 1.3, largeLibraryWhileOthersWait),
  one('a picture of 8 MB to the TV', 1.2, pictureOverSideSocket),
  one('connecting to a paired TV', 1.2, connectingToPairedTv),
  // The limit leaves room for slow disks, because storing the record takes two small writes.
  one('a new picture of 4 MB, with its record', 1.4, newPictureToTheTv),
  one('a batch of five pictures of 24 megapixels', 1.15, batchOfLargePictures),
  one('"Run Now" with a picture of 24 megapixels', 1.2, runNowWithALargePicture),
  one('the automation wizard with 2,000 pictures, not 50', 1.5, wizardWithManyPictures),
  one('a photo of 24 megapixels across three TVs', 1.3, photoAcrossAWall),
  one('a scene of six TVs, not of one', 1.3, sceneOfSixTvs),
  one('TVs rendered again while one of six is dragged', 1, redrawnTvsOfADrag, 'TVs'),
  one('marking 200 tiles, with 10,000 sent pieces, not 1,000', 2, marksBesideManySentPieces),
  // The limit is 2, because on a fast disk, recording a send takes hardly longer than updating the marks.
  one('recording a send and updating the marks', 2, marksAfterASend),
  one('written for one send after 10,000 others', 1500, writtenForOneSend, 'MB'),
  one('zooming 2,000 thumbnails', 1.3, pinchBesideCss),
  one('20 more pictures in a grid of 5,000, not of 200', 1.5, addingAPageOfArt),
  one('other columns for 5,000 pictures, not for 200', 1.5, changingTheColumns),
  one('tiles of found art rendered again after changes', 1, redrawnArt, 'tiles'),
  one("the first pictures of a TV's 2,000 pieces, not 50", 1.5, firstPicturesOfManyPieces),
  one("tiles of a TV's art rendered again after changes", 1, redrawnTiles, 'tiles'),
  one('2,000 cached thumbnails, from disk to the page', 6, keptThumbnails),
  one('from Enter to the first twelve pictures', 1.5, firstFoundPictures),
  one('filtering a chart of 1,000 pictures', 1.2, filterOfALargeChart),
  one('listing 100 collections with 5,000 pictures', 2, listingCollections),
  one('the states of 100 collections with 5,000 pictures', 2, statesOfCollections),
  one('the records of a synced picture', 3, recordsOfASyncedPicture),
  one('a collection to a TV that needs a second per picture', 1.2, collectionToASlowTv),
  one('parts rendered again while a collection is synced', 1, redrawnByASync, 'parts'),
  one('adding 50 photos to a collection', 1.2, addingPhotos),
  one('merging 3,000 files and 3,000 rows of a collection', 10, filesAndRowsAsOneList),
  one('the collage editor with 2,000 photos, not 50', 1.5, editorWithManyPhotos),
  one('renderings while a divider of a collage is dragged', 1, drawnWhileADividerMoves, 'times'),
  one('12 photos of 24 megapixels in an import', 3.5, previewsOfAnImport),
  one('showing a chosen photo of 24 megapixels', 1.5, chosenPhotoInItsSlot),
  one('from "Generate" to the recap dialog', 1.2, generateToRecap),
  one('opening the window from the tray', 2, windowFromTheTray),
  one('downloading an update of 60 MB', 1.2, updateToDisk),
  one('an AI app begins a chat', 1.5, chatBegins),
  one('a picture of 30 MB from an AI app, not of 3', 20, pictureAsText),
  one('an assistant searches for art', 1.3, assistantSearch),
  {
    subject: 'memory after a month',
    measure: async () =>
      (await memoryAfterAMonth()).map(({ name, ...row }) => ({
        subject: `memory of the ${name} after a month`,
        atMost: 1,
        unit: 'MB',
        ...row,
      })),
  },
  {
    subject: 'Orvella with a closed window',
    measure: async () =>
      (await closedWindow()).map(({ name, ...row }) => ({
        subject: `${name} with a closed window, not the host alone`,
        atMost: 1.1,
        ...row,
      })),
  },
  {
    subject: 'pictures for the panel',
    measure: async () =>
      (await picturesForThePanel()).map(({ name, ...row }) => ({ subject: `picture: ${name}`, ...row })),
  },
]

// Arguments on the command line select the subjects that contain one of them.
const words = process.argv.slice(2)
const width = 56
let isFine = true
// Hides the application's own log output during the measurements.
const say = console.log
for (const way of ['log', 'info', 'warn', 'debug', 'error'] as const) console[way] = () => {}
say(`${'what a user waits for'.padEnd(width)}  times the baseline  at most    ours / baseline`)
for (const { subject, measure } of subjects) {
  if (words.length > 0 && !words.some((word) => subject.includes(word))) continue
  try {
    for (const row of await measure()) print(row)
  } catch (error) {
    isFine &&= error instanceof NoDisplayError
    say(`${subject.padEnd(width)}  not measured: ${(error as Error).message.split('\n')[0]}`)
  }
}
process.exit(isFine ? 0 : 1)

function print({ subject, atMost, oursMs, baselineMs, unit = 'ms' }: Row): void {
  const ratio = oursMs / baselineMs
  const mark = ratio > atMost ? '!' : ' '
  isFine &&= ratio <= atMost
  const times = `${ratio.toFixed(2)} ${mark}`.padStart(20)
  const limit = brief(atMost).padStart(7)
  say(`${subject.padEnd(width)}${times}  ${limit}    ${brief(oursMs)} / ${brief(baselineMs)} ${unit}`)
}

function brief(measured: number): string {
  return String(Number(measured.toPrecision(3)))
}
