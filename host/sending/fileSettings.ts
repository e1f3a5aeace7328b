import { pictureSettings, type AppSettings, type PicturePreferences } from '../../shared/bridge/settings'

type SettingName = keyof PicturePreferences

/**
 * These settings don't make a piece outdated. Copies on this computer don't matter to TVs, and pieces with the wrong
 * orientation are recognised by their size.
 */
const ignored: readonly SettingName[] = ['orientationMode', 'saveLocallyEnabled']

/**
 * Returns the picture settings that change the files for TVs, as a text. Undefined if all of them have their defaults.
 * The upload ledger stores this text for each sent file. If the text is another one now, the piece is outdated, and the
 * picture is sent again the next time it is needed.
 */
export function currentFileSettings({ pictures }: Pick<AppSettings, 'pictures'>): string | undefined {
  const changed = Object.entries(pictures ?? {}).filter(([key, value]) => {
    const name = key as SettingName
    return !ignored.includes(name) && value !== pictureSettings[name][0]
  })
  return changed.length > 0 ? JSON.stringify(Object.fromEntries(changed)) : undefined
}
