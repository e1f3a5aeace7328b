import type { MatPreferences } from '../frameMatting'
import type { TvKey } from '../tvKeys'
import type { Orientation } from './pictures'

export type { MatPreferences, MatPreset, MatPresetSettings } from '../frameMatting'

export interface SavedTv {
  ip: string
  deviceKey: TvKey
  /**
   * To name the TV in a text, call `tvNameOf`. The names are `unknown` here, so that texts can't contain the wrong one
   * by mistake.
   */
  name: unknown
  /** The user's own name for the TV. */
  customName: unknown
  deviceName: unknown
  modelName: unknown
  /** The next five fields describe the TV's model. They are stored unchecked, so they can have any type. */
  frameTVSupport: unknown
  artModeSupport: unknown
  _detectedModelYear: unknown
  _detectedModel: unknown
  _is2024OrNewer: unknown
  /**
   * How the TV hangs now: as the user has chosen, or else as the TV has reported. Pictures for the TV are made for this
   * orientation. Null if it isn't known.
   */
  orientation: Orientation | null
  reportedOrientation: Orientation | null
  /** The user's choice. Null if the orientation that the TV reports is used. */
  orientationOverride: Orientation | null
}

export interface SessionUser {
  id: string
  email: string | null
}

export type BezelColor = 'gray' | 'white' | 'beige' | 'teak' | 'brown' | 'red'

/** One TV's place on a wall; `x` and `y` are the top left corner of its screen in centimetres. */
export interface WallPanel {
  tvKey: TvKey
  x: number
  y: number
  sizeInches: number
  orientation: Orientation
}

export interface Wall {
  id: string
  name: string
  /** The distance between the screens of two neighbouring TVs. It includes their bezels. */
  gapCm: number
  bezel: BezelColor
  panels: WallPanel[]
}

export interface TvPreferences {
  selectedTVs: SavedTv[]
  /** The TV that the Home screen opens. */
  primaryTvKey: TvKey | null
  /** The primary TV's address. Earlier versions of Orvella read it instead of the key. */
  primaryTvIp: string | null
  autoReconnectEnabled: boolean
}

export interface StartupPreferences {
  launchAtLogin: boolean
  startHidden: boolean
}

export interface LibraryPreferences {
  saveFolderPath: string | null
  defaultDownloadsCollectionId: string
  migrationVersion: number
}

/**
 * The settings for all pictures that are sent or saved, with their possible values. The first value is the default. A
 * new setting needs an entry here and a row in `ui/settings/PictureSettings.tsx`.
 *
 * Each value except the default must change the files that TVs get, or the copies that are saved on this computer. This
 * must work in every feature that sends or saves pictures. A rule for the files of all TVs belongs in `sendOnce`
 * (`host/sending/pictureUploads.ts`), because only this method sends files. `script/pictureSettings.test.ts` tries each
 * value in each of these features, also with unusual pictures such as black and white photos.
 */
export const pictureSettings = {
  /** Art is prepared for this orientation if no TV is chosen, or if the TV's own orientation isn't known. */
  orientationMode: ['landscape', 'portrait'],
  /** Whether copies of sent pictures are kept on this computer. */
  saveLocallyEnabled: [true, false],
} as const

export type PicturePreferences = {
  -readonly [Name in keyof typeof pictureSettings]: (typeof pictureSettings)[Name][number]
}

export interface AppSettings {
  tv: TvPreferences
  startup: StartupPreferences
  auth: { sessionUser: SessionUser | null }
  library: LibraryPreferences
  mat: MatPreferences
  /**
   * Null until the window's page has moved the settings here that earlier versions stored only in the page. Earlier
   * versions delete this field. So if the user goes back to an earlier version and then updates again, the page moves
   * its settings again.
   */
  pictures: PicturePreferences | null
  walls: Wall[]
}

/** TV preferences as the window sends them. The host completes the records of the TVs when it saves them. */
export type TvPreferencesPatch = Partial<Omit<TvPreferences, 'selectedTVs'>> & {
  selectedTVs?: Partial<SavedTv>[]
}

export type LibraryPreferencesPatch = Partial<LibraryPreferences> & {
  /** True if the existing library has to be moved to the new folder. */
  moveExistingLibrary?: boolean
}

export interface StartupSettings extends StartupPreferences {
  wasOpenedAtLogin: boolean
  wasOpenedAsHidden: boolean
}
