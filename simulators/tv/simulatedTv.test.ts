/*
 * Starts simulated TVs in a home and checks two things that unfold over time: what survives a
 * restart from the same folder, and how a slideshow reacts to a user's choice.
 */
import { mkdtemp, rm } from 'node:fs/promises'
import { tmpdir } from 'node:os'
import { join } from 'node:path'
import { expect, onTestFinished, test, vi } from 'vitest'
import { startHome } from '../home'
import { answerArtRequestOrThrow } from './artAppAnswers'
import type { Client } from './channels'

// The application's own tests check how simulated TVs answer. This file tests only what those tests don't cover.

test('a TV restores its art and its allowed clients after a restart', async () => {
  const folder = await mkdtemp(join(tmpdir(), 'orvella-simulated-tv-'))
  onTestFinished(() => rm(folder, { recursive: true }))
  // Both calls use the same folder, so the second one acts as the restart.
  async function hang() {
    const home = await startHome({ tvs: [{ folder, pieces: 3 }] })
    onTestFinished(home.stop)
    return { home, tv: home.tvs[0]! }
  }
  const before = await hang()
  const token = before.tv.pairing.issueToken()
  // These bytes aren't a readable image, yet the TV must keep them exactly as they came.
  const { contentId } = await before.tv.receivePictureFromPhone(Buffer.from('a picture'))
  before.tv.deletePiece('MY_F0001')
  // Stopping a TV saves at once, so the test needn't wait for the delayed save. The clean-up stops
  // this home again later, so stopping twice has to work.
  before.home.stop()

  const { gallery, pictures, pairing } = (await hang()).tv
  expect(gallery.pieces.map((piece) => piece.contentId)).toEqual(['MY_F0002', 'MY_F0003', contentId])
  expect(await pictures.originalFile(gallery.find(contentId)!)).toEqual(Buffer.from('a picture'))
  expect(pairing.tokens.get(token)).toBe('honoured')
})

test('a slideshow pauses when a user chooses a piece, and continues when it is set again', async () => {
  const home = await startHome({ tvs: [{ pieces: 3 }] })
  onTestFinished(home.stop)
  // Only intervals are faked. Timeouts stay real, and the home has already started by now.
  vi.useFakeTimers({ toFake: ['setInterval', 'clearInterval'] })
  onTestFinished(() => void vi.useRealTimers())
  const { art, gallery } = home.tvs[0]!
  const shownAfterInterval = () => {
    // Three minutes match the slideshow's value of "3", so each call lets one interval pass.
    vi.advanceTimersByTime(3 * 60_000)
    return gallery.current
  }
  const slideshow = { value: '3', type: 'slideshow', category_id: 'MY-C0002' }
  const choose = { request: 'select_image', content_id: 'MY_F0001', show: true }

  art.setSlideshow(slideshow)
  const first = shownAfterInterval()
  expect(shownAfterInterval()).not.toBe(first)
  answerArtRequestOrThrow(art, choose, {} as Client)
  // The chosen piece is still shown after a full interval, which proves that the slideshow has
  // paused.
  expect(shownAfterInterval()).toBe('MY_F0001')
  art.setSlideshow(slideshow)
  expect(shownAfterInterval()).not.toBe('MY_F0001')
})
