import { useCallback, useEffect, useRef, useState } from 'react'
import type { Artwork } from '../../../shared/artwork'
import type { ArtworkPresence, TvPresence } from '../../../shared/bridge/sending'
import { fieldsForArtworkKeys } from '../../../shared/artworkKeys'
import { hostBridge } from '../../bridge'

const signatures = new WeakMap<Artwork, string>()

/** A text that identifies a picture. It consists of all fields by which the host finds the picture on the TVs. */
function trackingSignature(image: Artwork): string {
  const known = signatures.get(image)
  if (known !== undefined) return known
  const { originalRemoteEntry: entry, urls } = image
  const signature = [
    image.assetId,
    image.variantKey,
    image.trackAsDistinctVariant && 'distinct',
    image.remoteImageId,
    image.image_id,
    image.id,
    image.source || image.source_name || image.remoteImageSource,
    image.localPath,
    entry?.image_id,
    entry?.source || entry?.source_name,
    urls?.full || urls?.regular || image.url || image.full_url,
  ]
    .map((value) => value || '')
    .join('|')
  signatures.set(image, signature)
  return signature
}

const knownFacts = new WeakMap<Artwork, Artwork>()

/**
 * Returns the fields by which the host finds a picture on the TVs. They are cached, because each new page of the list
 * asks the host about all pictures again.
 */
function factsOf(image: Artwork): Artwork {
  const facts = knownFacts.get(image) ?? fieldsForArtworkKeys(image)
  knownFacts.set(image, facts)
  return facts
}

/** Whether both lists have the same pictures, even if the records are new objects. */
const areSamePictures = (before: readonly Artwork[], after: readonly Artwork[]): boolean =>
  before === after ||
  (before.length === after.length &&
    before.every((image, place) => {
      const other = after[place]!
      return image === other || trackingSignature(image) === trackingSignature(other)
    }))

type Answer = ReadonlyMap<string, readonly TvPresence[]>

const nothing: Answer = new Map()
const nowhere: readonly TvPresence[] = []

/** Returns a function that says which TVs have a picture. */
export function useTvsWithPicture(images: readonly Artwork[]): (image: Artwork) => readonly TvPresence[] {
  const [answer, setAnswer] = useState(nothing)
  const latest = useRef<readonly Artwork[]>([])
  const [requests] = useState({ newest: 0 })

  const refresh = useCallback(async () => {
    const request = ++requests.newest
    const asked = latest.current
    if (!hostBridge?.tvTracking || asked.length === 0) return setAnswer(nothing)
    let statuses: ArtworkPresence[] = []
    try {
      const facts = asked.map(factsOf)
      const answered = await hostBridge.tvTracking.getStatuses(facts, { validateConnectedTv: true })
      if (Array.isArray(answered)) statuses = answered
    } catch (error) {
      if (request === requests.newest) console.error('Failed to load TV artwork tracking:', error)
    }
    if (request !== requests.newest) return
    setAnswer(
      new Map(asked.map((image, place) => [trackingSignature(image), statuses[place]?.tvs ?? nowhere])),
    )
  }, [requests])

  useEffect(() => {
    if (areSamePictures(latest.current, images)) return
    latest.current = images
    void refresh()
  }, [images, refresh])
  useEffect(() => {
    const stops = [
      hostBridge?.tvTracking?.onChange(() => void refresh()),
      hostBridge?.tvConnection?.onConnectionChange(() => void refresh()),
    ]
    return () => {
      requests.newest++
      latest.current = []
      for (const stop of stops) stop?.()
    }
  }, [refresh, requests])

  // Looks up a picture by its signature and not by its position, because the list may have changed since the request.
  return useCallback((image) => answer.get(trackingSignature(image)) ?? nowhere, [answer])
}
