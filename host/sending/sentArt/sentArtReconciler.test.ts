import { setTimeout as pause } from 'node:timers/promises'
import { expect, test } from 'vitest'
import { artworkFromRecord } from '../../../shared/artwork/artworkRecords'
import type { TvArtItem } from '../../../shared/bridge/tv'
import { testStore } from '../../storage/testStore'
import type { TvConnection } from '../../tv/connection/tvConnection'
import { UploadLedger } from '../uploadLedger'
import { SentArtReconciler } from './sentArtReconciler'
import { SentArtRecord } from './sentArtRecord'

const hall = { ip: '192.168.77.21', name: 'Hall' }

test.each([
  { later: [{ content_id: 'MY_F0001' }], marked: 1 },
  { later: [], marked: 0 },
])(
  'the record of a TV’s art is emptied only if the TV sends an empty list twice: %o',
  async ({ later, marked }) => {
    const store = testStore()
    const sentArt = new SentArtRecord(store)
    const hills = artworkFromRecord({ id: 7, source: 'met', title: 'Hills' })
    await sentArt.recordPresent(hills, hall, { contentId: 'MY_F0001', lastSentAt: '2026-01-02' })
    const reconciler = new SentArtReconciler({
      sentArt,
      uploadLedger: new UploadLedger(store),
      sentArtCloudSync: { syncAfterListRead() {} },
      settings: { current: () => ({ tv: { selectedTVs: [] } }) } as never,
      pushes: { toMainOrOnboardingWindow() {} },
      emptyListPauseMs: 20,
    })
    const lists: TvArtItem[][] = [[], later]
    const art = { getArtListOrThrow: async () => lists.shift()! }
    const connection = { currentTv: hall, state: 'ready', art } as unknown as TvConnection
    await reconciler.readArtListAndRemoveMissing(connection)
    expect(await sentArt.getArtworksOnTv(hall)).toHaveLength(1)
    await pause(60)
    expect(lists).toEqual([])
    expect(await sentArt.getArtworksOnTv(hall)).toHaveLength(marked)
  },
)
