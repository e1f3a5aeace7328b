import { measureSavingSession, measureReportingTokenToHost } from './account'
import { measureShowingChosenPhoto, measureGenerateToRecapDialog } from './aiArt'
import { measureAddingPageOfArt, measureChangingColumns, countRerenderedArtTiles } from './artGrid'
import {
  measureRunNowWithLargePicture,
  measureStartWithLargeAutomations,
  measureWizardWithManyPictures,
} from './automations'
import { measureBatchOfLargePictures } from './batch'
import { measureAssistantSearch, measureStartOfChat, measurePictureThroughAdapter } from './assistant'
import { measureMergingFilesAndRows } from './collections'
import { countRenderingsWhileDividerMoves, measureCollageEditorWithManyPhotos } from './collage'
import { measureSyncToSlowTv, countRerenderedPartsDuringSync } from './collectionSync'
import { NotMeasurableError, type Comparison } from './compareWithBaseline'
import {
  measureTypingInSearchBox,
  countRerenderedSidebarRows,
  measureUsableWindowFrame,
  measureWindowFrameWithoutServer,
} from './windowFrame'
import {
  measureAddingPhotos,
  measureListingCollections,
  measureRecordingSyncedPicture,
  measureFindingMissingFiles,
} from './library'
import { measureMemoryAfterMonth } from './memory'
import { measureImportPreviews } from './photoImport'
import { measurePanelPictures } from './panelPictures'
import { measureFilteringLargeChart } from './popularChart'
import { measureUsageWithClosedWindow } from './closedWindow'
import { measureFirstFoundPictures } from './search'
import {
  measureFindingSentPicturesAfterSend,
  measureFindingSentPictures,
  measureSendingNewPicture,
  measureMegabytesWrittenForSend,
} from './sending'
import { measureCommandToFirstPaint, measureStartWithLargeStore } from './start'
import { measureSmallWritesToLargeStore } from './store'
import { measurePinchZoom } from './pinchZoom'
import { measureOpeningFromTray } from './tray'
import { measureFirstTvThumbnails, measureCachedThumbnails, countRerenderedTvArtTiles } from './tvArt'
import {
  measureConnectingToPairedTv,
  measureArtListWhileOthersWait,
  measurePictureUpload,
} from './tvConnection'
import { measureDownloadingUpdate } from './updates'
import { measurePhotoAcrossWall, countRerenderedTvsWhileDragging, measureSceneOfSixTvs } from './walls'
import { measureLoadingPicture, measureRequestToHost } from './window'

interface Row extends Comparison {
  subject: string
  atMost: number
  /** The unit of `ours` and `baseline`. Undefined if both are milliseconds. */
  unit?: string
}

const measurement = (subject: string, atMost: number, measure: () => Promise<Comparison>, unit?: string) => ({
  subject,
  measure: async (): Promise<Row[]> => [{ subject, atMost, unit, ...(await measure()) }],
})

/**
 * Everything that is measured. The number after each subject is the limit: the value for Orvella may be at most this
 * many times the value for the baseline.
 */
const subjects: { subject: string; measure(): Promise<Row[]> }[] = [
  measurement('a request from the window to the host', 2, measureRequestToHost),
  measurement('a picture of 5 MB from disk to the page', 1.3, measureLoadingPicture),
  measurement('from the command to the first painted window', 1.1, measureCommandToFirstPaint),
  measurement('the frame of the window without an account server', 1.2, measureWindowFrameWithoutServer),
  measurement('the frame of the window, ready to use', 3, measureUsableWindowFrame),
  measurement('a key in the search box with 1,000 artists, not 10', 1.5, measureTypingInSearchBox),
  measurement('rows of the sidebar rendered again after changes', 1, countRerenderedSidebarRows, 'rows'),
  measurement('start with a store of 5,000 pieces', 1.2, measureStartWithLargeStore),
  measurement('start with ten automations of 500 pictures', 1.2, measureStartWithLargeAutomations),
  measurement('600 small writes into a store of 5,000 pieces', 1.5, measureSmallWritesToLargeStore),
  measurement('reporting a new session to the host', 1.2, measureReportingTokenToHost),
  measurement('saving the session', 1.5, measureSavingSession),
  measurement('a list of 2,000 pieces while others wait', 1.3, measureArtListWhileOthersWait),
  measurement('a picture of 8 MB to the TV', 1.2, measurePictureUpload),
  measurement('connecting to a paired TV', 1.2, measureConnectingToPairedTv),
  // Orvella also stores a record, which takes two small writes to the disk. The baseline writes nothing to the disk, so
  // the limit leaves room for slow disks.
  measurement('a new picture of 4 MB, with its record', 1.4, measureSendingNewPicture),
  measurement('a batch of five pictures of 24 megapixels', 1.15, measureBatchOfLargePictures),
  measurement('"Run Now" with a picture of 24 megapixels', 1.2, measureRunNowWithLargePicture),
  measurement('the automation wizard with 2,000 pictures, not 50', 1.5, measureWizardWithManyPictures),
  measurement('a photo of 24 megapixels across three TVs', 1.3, measurePhotoAcrossWall),
  measurement('a scene of six TVs, not of one', 1.3, measureSceneOfSixTvs),
  measurement('TVs rendered again while one of six is dragged', 1, countRerenderedTvsWhileDragging, 'TVs'),
  measurement('marking 200 tiles, with 10,000 sent pieces, not 1,000', 2, measureFindingSentPictures),
  // The marks show which pictures were sent to a TV. The baseline only records the send. On a fast disk, this takes
  // about a millisecond, which is less than updating the marks.
  measurement('recording a send and updating the marks', 3, measureFindingSentPicturesAfterSend),
  measurement('written for one send after 10,000 others', 1500, measureMegabytesWrittenForSend, 'MB'),
  measurement('zooming 2,000 thumbnails', 1.3, measurePinchZoom),
  measurement('20 more pictures in a grid of 5,000, not of 200', 1.5, measureAddingPageOfArt),
  measurement('other columns for 5,000 pictures, not for 200', 1.5, measureChangingColumns),
  measurement('tiles of found art rendered again after changes', 1, countRerenderedArtTiles, 'tiles'),
  measurement("the first pictures of a TV's 2,000 pieces, not 50", 1.5, measureFirstTvThumbnails),
  measurement("tiles of a TV's art rendered again after changes", 1, countRerenderedTvArtTiles, 'tiles'),
  measurement('2,000 cached thumbnails, from disk to the page', 6, measureCachedThumbnails),
  measurement('from Enter to the first twelve pictures', 1.5, measureFirstFoundPictures),
  measurement('filtering a chart of 1,000 pictures', 1.2, measureFilteringLargeChart),
  measurement('listing 100 collections with 5,000 pictures', 2, measureListingCollections),
  measurement('the states of 100 collections with 5,000 pictures', 2, measureFindingMissingFiles),
  measurement('the records of a synced picture', 0.5, measureRecordingSyncedPicture),
  measurement('a collection to a TV that needs a second per picture', 1.2, measureSyncToSlowTv),
  measurement(
    'parts rendered again while a collection is synced',
    1,
    countRerenderedPartsDuringSync,
    'parts',
  ),
  measurement('adding 50 photos to a collection', 1.2, measureAddingPhotos),
  measurement('merging 3,000 files and 3,000 rows of a collection', 10, measureMergingFilesAndRows),
  measurement('the collage editor with 2,000 photos, not 50', 1.5, measureCollageEditorWithManyPhotos),
  measurement(
    'renderings while a divider of a collage is dragged',
    1,
    countRenderingsWhileDividerMoves,
    'times',
  ),
  measurement('12 photos of 24 megapixels in an import', 3.5, measureImportPreviews),
  measurement('showing a chosen photo of 24 megapixels', 1.5, measureShowingChosenPhoto),
  measurement('from "Generate" to the recap dialog', 1.2, measureGenerateToRecapDialog),
  measurement('opening the window from the tray', 2, measureOpeningFromTray),
  measurement('downloading an update of 60 MB', 1.2, measureDownloadingUpdate),
  measurement('an AI app begins a chat', 1.5, measureStartOfChat),
  measurement('a picture of 30 MB from an AI app, not of 3', 20, measurePictureThroughAdapter),
  measurement('an assistant searches for art', 1.3, measureAssistantSearch),
  {
    subject: 'memory after a month',
    measure: async () =>
      (await measureMemoryAfterMonth()).map(({ name, ...row }) => ({
        subject: `memory of the ${name} after a month`,
        atMost: 1,
        unit: 'MB',
        ...row,
      })),
  },
  {
    subject: 'Orvella with a closed window',
    measure: async () =>
      (await measureUsageWithClosedWindow()).map(({ name, ...row }) => ({
        subject: `closed window: ${name}`,
        atMost: 1,
        ...row,
      })),
  },
  {
    subject: 'pictures for the panel',
    measure: async () =>
      (await measurePanelPictures()).map(({ name, ...row }) => ({ subject: `picture: ${name}`, ...row })),
  },
]

// With arguments on the command line, measures only the subjects whose text contains one of the arguments.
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
    isFine &&= error instanceof NotMeasurableError
    say(`${subject.padEnd(width)}  not measured: ${(error as Error).message.split('\n')[0]}`)
  }
}
process.exit(isFine ? 0 : 1)

function print({ subject, atMost, ours, baseline, unit = 'ms' }: Row): void {
  const ratio = ours / baseline
  const mark = ratio > atMost ? '!' : ' '
  isFine &&= ratio <= atMost
  const times = `${ratio.toFixed(2)} ${mark}`.padStart(20)
  const limit = roundToThreeDigits(atMost).padStart(7)
  say(
    `${subject.padEnd(width)}${times}  ${limit}    ${roundToThreeDigits(ours)} / ${roundToThreeDigits(baseline)} ${unit}`,
  )
}

function roundToThreeDigits(measured: number): string {
  return String(Number(measured.toPrecision(3)))
}
