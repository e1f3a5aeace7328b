// @vitest-environment jsdom
import { expect, test, vi } from 'vitest'
import { createFakeBridge, type FakeAnswers } from '../../shared/bridge/fake'
import { NOT_CONNECTED_CODE, TV_UNREACHABLE_CODE } from '../../shared/notConnected'
import { installBridge } from '../bridge'
import { TvOutOfReach } from './reachTv'
import { showPieceOn } from './showPiece'

const tv = { ip: '10.0.0.1', name: 'Salon' }
const piece = { contentId: 'MY_F0001', categoryId: null }
const failing = (code?: string) => () => {
  throw Object.assign(new Error('No'), { code })
}

function host(answers: { reach?: () => void; selectImage?: () => null } = {}) {
  const { reach = () => {}, selectImage = () => null } = answers
  const fake = createFakeBridge({ tvConnection: { reach }, tvArt: { selectImage } } satisfies FakeAnswers)
  installBridge(fake.bridge)
  return fake
}

test('a TV is connected before it shows a piece, and a TV that is off is reported as out of reach', async () => {
  vi.spyOn(console, 'warn').mockImplementation(() => {})
  const asleep = host()
  await showPieceOn(tv, piece)
  expect(asleep.callsTo('tvConnection.reach')).toEqual([[tv]])
  expect(asleep.callsTo('tvArt.selectImage')).toEqual([[tv, piece.contentId, null]])

  const off = host({ reach: failing(TV_UNREACHABLE_CODE) })
  await expect(showPieceOn(tv, piece)).rejects.toThrow(TvOutOfReach)
  expect(off.callsTo('tvArt.selectImage')).toEqual([])
})

test('a refusal by the TV is not reported as a lost connection', async () => {
  host({ selectImage: failing(NOT_CONNECTED_CODE) })
  await expect(showPieceOn(tv, piece)).rejects.toThrow("Couldn't connect to Salon")
  host({ selectImage: failing() })
  await expect(showPieceOn(tv, piece)).rejects.not.toBeInstanceOf(TvOutOfReach)
})
