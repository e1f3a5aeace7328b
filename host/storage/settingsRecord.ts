/*
 * Turns values of unknown shape into settings that the rest of the program can use without further
 * checks. Each level is read through `membersOf` or `listOf`, which replace a wrong type by
 * something empty, so missing sections need no special case. Lists are handled in two steps: first
 * each entry is repaired, then `firstOfEach` drops those without a key and the duplicates, so that
 * repaired keys are compared. References into a list, such as the primary TV, are resolved after
 * that. The input isn't changed, and a normalized record passes through with the same content.
 */
import type { Orientation } from '../../shared/bridge/pictures'
import type {
  AppSettings,
  BezelColor,
  LibraryPreferences,
  MatPreferences,
  MatPreset,
  MatPresetSettings,
  PicturePreferences,
  SavedTv,
  SessionUser,
  TvPreferences,
  Wall,
  WallPanel,
} from '../../shared/bridge/settings'
import { pictureSettings } from '../../shared/bridge/settings'
import { MAT_TYPES } from '../../shared/frameMatting'
import { decodeHtmlEntities } from '../../shared/htmlEntities'
import { BEZEL_COLORS, DEFAULT_BEZEL, MIN_GAP_CM } from '../../shared/walls/wallGeometry'

/**
 * Makes a complete settings record from any stored or received value. Invalid members get their defaults, and duplicate
 * and unusable entries are dropped. A primary TV or default preset that isn't in its list is cleared.
 */
export function normalizeSettings(value: unknown): AppSettings {
  const { tv, startup, auth, library, mat, pictures, walls } = membersOf(value)
  const { launchAtLogin, startHidden } = membersOf(startup)
  // Built from named members only, so unknown ones are dropped. `startHidden` has to be a real
  // boolean, because its default is true: `Boolean(undefined)` would turn a missing value into
  // false.
  return {
    tv: normalizeTvPreferences(tv),
    startup: {
      launchAtLogin: Boolean(launchAtLogin),
      startHidden: typeof startHidden === 'boolean' ? startHidden : true,
    },
    auth: { sessionUser: normalizeSessionUser(membersOf(auth).sessionUser) },
    library: normalizeLibraryPreferences(library),
    mat: normalizeMat(mat),
    pictures: canHaveMembers(pictures) ? normalizePicturePreferences(pictures) : null,
    walls: normalizeWalls(walls),
  }
}

function normalizeTvPreferences(value: unknown): TvPreferences {
  const { selectedTVs, primaryTvKey, primaryTvIp, autoReconnectEnabled } = membersOf(value)
  // Has to come before the search for the primary TV, which compares the trimmed addresses and the
  // derived keys.
  const savedTvs = normalizeSelectedTVs(selectedTVs)
  // Earlier versions stored only the address of the primary TV, not its key.
  const isPrimary = ({ deviceKey, ip }: SavedTv) =>
    primaryTvKey === undefined ? Boolean(ip) && ip === primaryTvIp : deviceKey === primaryTvKey
  // A stored key of null means that there is no primary TV, and the address is then ignored. Only
  // if the key is missing altogether does the address decide, and TVs without an address are never
  // matched by it.
  const primary = savedTvs.find(isPrimary)
  // The address is taken from the TV that was found, not from the input, so key and address always
  // belong to the same TV.
  return {
    selectedTVs: savedTvs,
    primaryTvKey: primary?.deviceKey ?? null,
    primaryTvIp: primary?.ip ?? null,
    autoReconnectEnabled: Boolean(primary && autoReconnectEnabled),
  }
}

function normalizeSelectedTVs(value: unknown): SavedTv[] {
  // An entry that isn't a record becomes a TV with an empty key here, and is dropped for that
  // reason.
  return firstOfEach(listOf(value).map(normalizeSavedTv), (tv) => tv.deviceKey)
}

function normalizeSavedTv(value: unknown): SavedTv {
  const tv = membersOf(value)
  const ip = trimmedText(tv.ip)
  return {
    ip,
    deviceKey:
      trimmedText(tv.deviceKey) || trimmedText(membersOf(tv.deviceInfo).id) || (ip && `manual:${ip}`),
    name: nameOf(tv.name),
    customName: nameOf(tv.customName),
    modelName: nameOf(tv.modelName),
    deviceName: nameOf(tv.deviceName),
    frameTVSupport: tv.frameTVSupport ?? null,
    artModeSupport: tv.artModeSupport ?? null,
    _detectedModelYear: tv._detectedModelYear ?? null,
    _detectedModel: tv._detectedModel ?? null,
    _is2024OrNewer: tv._is2024OrNewer ?? null,
    orientation: orientationOrNull(tv.orientation),
    reportedOrientation: orientationOrNull(tv.reportedOrientation),
    orientationOverride: orientationOrNull(tv.orientationOverride),
  }
}

const orientationOrNull = (value: unknown) =>
  oneOf<Orientation | null>(value, ['portrait', 'landscape'], null)

export function normalizeSessionUser(value: unknown): SessionUser | null {
  const user = membersOf(value)
  const id = trimmedText(user.id)
  return id ? { id, email: trimmedText(user.email) || null } : null
}

const NO_LIBRARY: LibraryPreferences = {
  saveFolderPath: null,
  defaultDownloadsCollectionId: 'system-downloads',
  migrationVersion: 0,
}

/**
 * Makes complete library preferences from any value. Missing and invalid members are taken from `fallback`. If
 * `saveFolderPath` is null, the save folder is cleared.
 */
export function normalizeLibraryPreferences(value: unknown, fallback = NO_LIBRARY): LibraryPreferences {
  const { saveFolderPath, defaultDownloadsCollectionId, migrationVersion } = membersOf(value)
  // Null and a missing value differ for the folder. With a fallback of `/pictures`, `{
  // saveFolderPath: null }` gives null, but `{}` and a blank text give `/pictures`. The version
  // isn't converted, so the string `'2'` counts as invalid.
  return {
    saveFolderPath: saveFolderPath === null ? null : trimmedText(saveFolderPath) || fallback.saveFolderPath,
    defaultDownloadsCollectionId:
      trimmedText(defaultDownloadsCollectionId) || fallback.defaultDownloadsCollectionId,
    migrationVersion: Number.isFinite(migrationVersion)
      ? (migrationVersion as number)
      : fallback.migrationVersion,
  }
}

function normalizeMat(value: unknown): MatPreferences {
  const mat = membersOf(value)
  // The key is empty if either the name or the id is. A preset without a name is therefore
  // dropped, and doesn't block its id for a later preset.
  const presets = firstOfEach(
    listOf(mat.presets).map(normalizeMatPreset),
    (preset) => preset.name && preset.id,
  )
  // Compared without trimming, so the stored id has to match the trimmed id of a preset exactly.
  const defaultPreset = presets.find((preset) => preset.id === mat.defaultPresetId)
  return {
    presets,
    defaultPresetId: defaultPreset?.id ?? null,
    alwaysApply: Boolean(defaultPreset && mat.alwaysApply),
    lastUsedSettings: canHaveMembers(mat.lastUsedSettings) ? normalizePresetMat(mat.lastUsedSettings) : null,
  }
}

function normalizeMatPreset(value: unknown): MatPreset {
  const { id, name, settings } = membersOf(value)
  return { id: trimmedText(id), name: trimmedText(name), settings: normalizePresetMat(settings) }
}

function normalizePresetMat(value: unknown): MatPresetSettings {
  const mat = membersOf(value)
  const border = (percent: unknown) => clamped(percent, 0, 45, 10)
  // A missing `linked` counts as true, but null and 0 count as false. The color is converted to
  // lower case, so equal colors are also equal as strings.
  return {
    type: oneOf(mat.type, MAT_TYPES, 'bevel'),
    color:
      typeof mat.color === 'string' && /^#[\da-f]{6}$/i.test(mat.color) ? mat.color.toLowerCase() : '#f3efe6',
    topPct: border(mat.topPct),
    rightPct: border(mat.rightPct),
    bottomPct: border(mat.bottomPct),
    leftPct: border(mat.leftPct),
    linked: mat.linked === undefined || Boolean(mat.linked),
  }
}

function normalizePicturePreferences(stored: Record<string, unknown>): PicturePreferences {
  // The allowed values of each setting come from `pictureSettings`, and the first one is the
  // default. A setting added there is handled here without a change.
  const entries = Object.entries<readonly unknown[]>(pictureSettings).map(([name, allowed]) => [
    name,
    oneOf(stored[name], allowed, allowed[0]),
  ])
  return Object.fromEntries(entries) as PicturePreferences
}

/** A TV can only be on one wall. If several walls have it, the first one keeps it. */
function normalizeWalls(value: unknown): Wall[] {
  // Walls without an id and duplicates have to go before the panels are handed out. Otherwise a
  // dropped wall could take a TV away from one that stays.
  const walls = firstOfEach(listOf(value).map(normalizeWall), (wall) => wall.id)
  // Shared by all walls, so a key that one wall has used is refused for the following ones, and
  // also for a second panel on the same wall. The order of the walls decides who gets the TV.
  const hung = new Set<string>()
  return walls.map((wall) => ({ ...wall, panels: firstOfEach(wall.panels, (panel) => panel.tvKey, hung) }))
}

function normalizeWall(value: unknown): Wall {
  const wall = membersOf(value)
  return {
    id: trimmedText(wall.id),
    name: trimmedText(wall.name) || 'Wall',
    gapCm: clamped(wall.gapCm, MIN_GAP_CM, 100, MIN_GAP_CM),
    bezel: oneOf(wall.bezel, Object.keys(BEZEL_COLORS) as BezelColor[], DEFAULT_BEZEL),
    panels: listOf(wall.panels).map(normalizeWallPanel),
  }
}

function normalizeWallPanel(value: unknown): WallPanel {
  const panel = membersOf(value)
  // The position may be negative and has no limits, unlike the size. A panel without a `tvKey` is
  // still returned here, and is dropped in `normalizeWalls`.
  return {
    tvKey: trimmedText(panel.tvKey),
    x: leadingNumber(panel.x) ?? 0,
    y: leadingNumber(panel.y) ?? 0,
    sizeInches: clamped(panel.sizeInches, 20, 120, 65),
    orientation: oneOf(panel.orientation, ['landscape', 'portrait'], 'landscape'),
  }
}

/** Drops entries without a key. If several entries have the same key, only the first one stays. */
function firstOfEach<T>(entries: T[], keyOf: (entry: T) => string, seen = new Set<string>()): T[] {
  return entries.filter((entry) => {
    const key = keyOf(entry)
    if (!key || seen.has(key)) return false
    // Changes the set of the caller if one was passed. This is how `normalizeWalls` carries the
    // used keys from wall to wall.
    seen.add(key)
    return true
  })
}

/** Also true for a list, which then counts as a record without members. */
const canHaveMembers = (value: unknown): value is Record<string, unknown> =>
  typeof value === 'object' && value !== null
const membersOf = (value: unknown): Record<string, unknown> => (canHaveMembers(value) ? value : {})
const listOf = (value: unknown): unknown[] => (Array.isArray(value) ? value : [])
const trimmedText = (value: unknown): string => (typeof value === 'string' ? value.trim() : '')
/**
 * Unlike `trimmedText`, keeps spaces and empty texts, and tells a missing name from an empty one
 * by null.
 */
const nameOf = (value: unknown): string | null =>
  typeof value === 'string' ? decodeHtmlEntities(value) : null

function oneOf<T>(value: unknown, allowed: readonly T[], fallback: T): T {
  // Compares strictly, without trimming or converting, so `'Portrait'` or `' portrait'` gives the
  // fallback.
  return allowed.find((entry) => entry === value) ?? fallback
}

/** Returns a number itself, or the number at the start of a string. Null for all other values. */
function leadingNumber(value: unknown): number | null {
  // `parseFloat` ignores what follows the number: `'12.5%'` gives 12.5, `'7,5 cm'` gives 7, and
  // `'wide'` gives `NaN`, which the next line turns into null. That line also refuses infinite
  // numbers.
  const number = typeof value === 'string' ? parseFloat(value) : value
  return Number.isFinite(number) ? (number as number) : null
}

function clamped(value: unknown, least: number, most: number, fallback: number): number {
  const number = leadingNumber(value)
  // The fallback is only for values without a number. A number out of range moves to the nearest
  // limit: for 20 to 120, a size of 150 gives 120.
  return number === null ? fallback : Math.min(Math.max(number, least), most)
}
