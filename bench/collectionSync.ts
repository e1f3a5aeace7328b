import { openOrvella, guest } from '../script/openOrvella'
import type { TvSyncStatus } from '../shared/bridge/library'
import { sampleCollections } from '../simulators/account/sampleCollections'
import { startPhotoServer } from './batch'
import type { Comparison } from './compareWithBaseline'
import { countRerenderedElements, renderTrackerScript } from './rerenders'
import { saveTvs } from './saveTvs'
import { signInThroughStorage } from './signInThroughStorage'
import { tvKeyOf } from '../shared/tvKeys'

const PICTURES = 12

/**
 * Syncing a collection of 12 pictures of 24 megapixels to a TV that needs a second to confirm each picture. Baseline:
 * only sending 12 pictures to the same TV, after they were downloaded and resized.
 */
export async function measureSyncToSlowTv(): Promise<Comparison> {
  const orvella = await openOrvella({
    tvs: [{ name: 'Salon', person: 'allows', pieces: 0, confirmAfterMs: 1000 }],
  })
  const server = await startPhotoServer(2 * PICTURES)
  const { host } = orvella
  try {
    const [tv] = await saveTvs(orvella)
    const context = { page: null, fromAssistant: false }
    await host.tvConnections.reach(tv, null)
    const connection = host.tvConnections.to(tv)

    const works = server.works()
    const finished: string[] = []
    for (const { urls } of works.splice(0, PICTURES)) {
      const original = await host.pictures.downloadOriginal(urls!.full!, null)
      finished.push(
        await host.pictures.resizeToFillAndDeleteSource(original, { width: 3840, height: 2160 }, null),
      )
    }
    const start = performance.now()
    const request = { collectionId: 'sea', tvKey: tvKeyOf(tv), remoteImages: works }
    const status = (await host.handlers.call('collections.applyCollectionToConnectedTv', context, [
      request,
    ])) as TvSyncStatus
    if (status.uploadedCount !== PICTURES) throw new Error('not all pictures have arrived')
    const between = performance.now()
    for (const file of finished) await host.tvServices.transfers.uploadToTV(file, tv, connection)
    return { ours: between - start, baseline: performance.now() - between }
  } finally {
    await server.close()
    await orvella.end()
  }
}

/**
 * Counts how often React renders a tile, the sidebar or the collection's header again while the sync of the open
 * collection reports its progress ten times. The collection has 500 pictures. Baseline: for each report, only the
 * sidebar and the header.
 */
export async function countRerenderedPartsDuringSync(): Promise<Comparison> {
  const { page, host, account, end } = await openOrvella({ tvs: [] })
  try {
    const { origin } = account
    const collections = sampleCollections(origin)
    account.person(guest.email).collections.push(...collections)
    const { id, name, images } = collections.find((one) => one.images.length === 500)!
    await page.setViewportSize({ width: 1400, height: 900 })
    await page.addInitScript(renderTrackerScript)
    await signInThroughStorage(page, origin)
    await page.reload()
    await page.getByRole('link', { name }).click()
    await page.locator('[data-zoom-item]').nth(8).waitFor()
    await page.waitForTimeout(1500)

    const reportProgress = (uploadedCount: number) =>
      host.pushes.toMainOrOnboardingWindow('collections.onTvSyncProgress', {
        collectionId: id,
        tvKey: 'hall',
        tvName: 'Hall',
        phase: 'upload',
        totalItems: images.length,
        uploadTotalItems: images.length,
        currentItem: uploadedCount + 1,
        uploadedCount,
        skippedDuplicateCount: 0,
        failedCount: 0,
        deletedCount: 0,
      } as never)
    reportProgress(0)
    await page.getByText('Syncing...').waitFor()
    await page.waitForTimeout(500)
    let rerendered = 0
    for (let count = 1; count <= 10; count++)
      rerendered += await countRerenderedElements(page, '[data-zoom-item], aside, main header', () =>
        reportProgress(count),
      )
    return { ours: rerendered, baseline: 2 * 10 }
  } finally {
    await end()
  }
}
