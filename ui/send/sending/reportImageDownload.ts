import type { Artwork } from '../../../shared/artwork'
import { downloadTracker } from '../../window/clients/downloadTracker'
import { unsplashApi } from '../../window/clients/unsplashApi'

/**
 * Reports the download of a catalogue picture to the account. Also tells Unsplash if the picture is from Unsplash.
 * Never throws.
 */
export async function reportImageDownload(image: Artwork | null | undefined): Promise<void> {
  if (!image || image.localPath) return
  const { urls, user } = image
  const download_location = image.links?.download_location || null
  if (image.source === 'unsplash' && download_location) await unsplashApi.reportDownload(download_location)
  const hasSize = [image.width, image.height].every((side) => Number.isInteger(side) && Number(side) > 0)
  await downloadTracker.reportSavedOrSent({
    image_id: image.original?.id || image.id || null,
    profile_link: image.profile_link || user?.links?.html || null,
    profile_image: image.profile_image || user?.profile_image?.medium || user?.profile_image?.small || null,
    username: image.username || user?.username || user?.name || null,
    full_url: urls?.full,
    regular_url: urls?.regular,
    thumb_url: urls?.thumb,
    quality: image.quality,
    source: image.source || 'remote',
    download_location,
    ...(hasSize && { width: image.width, height: image.height }),
  })
}
