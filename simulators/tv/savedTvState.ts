/*
 * Keeps one TV's state in `tv.json` inside its folder. The file is read before the change listener
 * is registered, so changes reported while restoring don't schedule a save. After that, each
 * reported change leads to a delayed write of the whole state.
 */
import { mkdirSync, readFileSync, renameSync, writeFileSync } from 'node:fs'
import { join } from 'node:path'
import type { ArtApplication } from './artApplication'
import type { TvEventLog } from './eventLog'
import type { Gallery } from './gallery'
import type { Pairing, TokenState } from './pairing'
import type { Slideshow } from './artAppAnswers'

interface Tv {
  art: ArtApplication
  eventLog: TvEventLog
  gallery: Gallery
  pairing: Pairing
}

interface SavedTvState {
  gallery: Pick<Gallery, 'pieces' | 'current' | 'lastNumber'>
  settings: ArtApplication['settings']
  slideshow: Slideshow
  allowed: string[]
  tokens: [string, TokenState][]
}

const SAVE_AFTER_MS = 200

/**
 * Restores a TV's art, settings and allowed clients from the last run, and saves them shortly after each change, or
 * when `saveNow` is called.
 */
export function restoreAndKeepSavingTvState(tv: Tv, folder: string): { saveNow(): void } {
  const file = join(folder, 'tv.json')
  restoreTvState(tv, file)
  let timer: NodeJS.Timeout | undefined

  const saveNow = () => {
    clearTimeout(timer)
    // Without this reset, `??=` below would see the old timer and never schedule another save.
    timer = undefined
    const { pieces, current, lastNumber } = tv.gallery
    const remembered: SavedTvState = {
      gallery: { pieces, current, lastNumber },
      settings: tv.art.settings,
      slideshow: tv.art.slideshow,
      allowed: [...tv.pairing.allowed],
      tokens: [...tv.pairing.tokens],
    }
    mkdirSync(folder, { recursive: true })
    // Writing to a second file and renaming it keeps the previous state intact if the write is
    // interrupted.
    writeFileSync(`${file}.new`, JSON.stringify(remembered))
    renameSync(`${file}.new`, file)
  }
  tv.eventLog.onChange(() => {
    // Later changes don't postpone a waiting save: changes at 0 and 150 ms are both written at
    // about 200 ms.
    timer ??= setTimeout(saveNow, SAVE_AFTER_MS)
  })
  return { saveNow }
}

function restoreTvState(tv: Tv, file: string) {
  let remembered: SavedTvState
  try {
    remembered = JSON.parse(readFileSync(file, 'utf8')) as SavedTvState
  } catch {
    return // The TV is new.
  }
  // Replaces the pieces that the TV was given when it was constructed.
  Object.assign(tv.gallery, remembered.gallery)
  tv.art.settings = remembered.settings
  tv.art.setSlideshow(remembered.slideshow)
  for (const name of remembered.allowed) tv.pairing.allowed.add(name)
  for (const [token, state] of remembered.tokens) tv.pairing.tokens.set(token, state)
}
