// @vitest-environment jsdom
import { expect, test, vi } from 'vitest'
import { createFakeBridge } from '../../shared/bridge/fake'
import { installTestBridge } from '../bridge'
import { connectTvAndShowPiece } from './showPieceOnConnectedTv'

test('a TV is connected before it shows a piece, and is asked for nothing when it is off', async () => {
  const tv = { ip: '10.0.0.1', name: 'Salon' }
  const piece = { contentId: 'MY_F0001', categoryId: null, version: null }
  const reach = vi.fn()
  const { bridge, callsTo } = createFakeBridge({
    tvConnection: { reach },
    tvArt: { selectImage: () => null },
  })
  installTestBridge(bridge)
  reach.mockRejectedValueOnce(new Error('No answer'))
  await expect(connectTvAndShowPiece(tv, piece)).rejects.toThrow('No answer')
  expect(callsTo('tvArt.selectImage')).toEqual([])

  await connectTvAndShowPiece(tv, piece)
  expect(callsTo('tvArt.selectImage')).toEqual([[tv, piece.contentId, null]])
})
