import { useCallback, useEffect, useRef, useState } from 'react'
import type { Artwork } from '../../../../../shared/artwork'
import type { ArtworkPresence, TvPresence } from '../../../../../shared/bridge/sending'
import { pickFieldsForArtworkKeys } from '../../../../../shared/artwork/artworkKeys'
import { hostBridge } from '../../../../bridge'

interface Tracked {
  /** The fields by which the host finds the picture on the TVs. */
  fields: Artwork
  /** `fields` as a text. Records with the same signature are about the same picture. */
  signature: string
}

/** Caches the fields, because the host is asked about all pictures again when a page is added to the list. */
const known = new WeakMap<Artwork, Tracked>()

function fieldsAndSignatureOf(image: Artwork): Tracked {
  const cached = known.get(image)
  if (cached) return cached
  const fields = pickFieldsForArtworkKeys(image)
  const tracked = { fields, signature: JSON.stringify(fields) }
  known.set(image, tracked)
  return tracked
}

const trackingSignature = (image: Artwork): string => fieldsAndSignatureOf(image).signature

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

/**
 * Returns a function that says which TVs have one of these pictures. It returns an empty list until the host has
 * answered, and if the request fails.
 */
export function useGetTvsWithPicture(images: readonly Artwork[]): (image: Artwork) => readonly TvPresence[] {
  const [answer, setAnswer] = useState(nothing)
  const latest = useRef<readonly Artwork[]>([])
  const [requests] = useState({ newest: 0 })

  const refresh = useCallback(async () => {
    const request = ++requests.newest
    const asked = latest.current
    if (asked.length === 0) return setAnswer(nothing)
    let statuses: ArtworkPresence[] = []
    try {
      const fields = asked.map((image) => fieldsAndSignatureOf(image).fields)
      statuses = await hostBridge.tvTracking.getStatuses(fields)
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
      hostBridge.tvTracking.onChange(() => void refresh()),
      hostBridge.tvConnection.onConnectionChange(() => void refresh()),
    ]
    return () => {
      requests.newest++
      latest.current = []
      for (const stop of stops) stop()
    }
  }, [refresh, requests])

  // Looks up a picture by its signature and not by its position, because the list may have changed since the request.
  return useCallback((image) => answer.get(trackingSignature(image)) ?? nowhere, [answer])
}
