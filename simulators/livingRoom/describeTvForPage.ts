import { thumbnailFaults, uploadFaults } from '../tv/behaviour'
import { matteColours } from '../tv/artAppAnswers'
import type { Piece } from '../tv/gallery'
import type { SimulatedTv } from '../tv/simulatedTv'
import type { ScreenPosition } from './tvPositions'

const MAX_LOG_LINES = 40

/**
 * A part of the address of a piece's picture. It changes when the TV gives the piece's id to a new piece, so that the
 * browser doesn't show the old picture from its cache.
 */
const versionOf = ({ work, imageDate, listedFrom }: Piece) => `${work ?? ''}${imageDate}${listedFrom}`

/** What the page of the simulated home shows about one TV. */
export function describeTvForPage(tv: SimulatedTv, place: ScreenPosition) {
  const { gallery, art, behaviour, pairing, eventLog } = tv
  const piece = gallery.find(gallery.current)
  const [matte = 'none', colour = ''] = (piece?.matteId ?? 'none').split('_')
  return {
    name: tv.name,
    ip: tv.ip,
    model: behaviour.device.modelName,
    year: 2000 + Number(/^\d+(?=_)/.exec(behaviour.device.model ?? '')?.[0] ?? 0),
    place,
    framed: behaviour.device.FrameTVSupport === 'true',
    power: tv.power,
    artMode: art.artMode,
    asking: pairing.promptingClient,
    /** Sorted from the newest to the oldest. */
    pieces: gallery.pieces
      .map((one) => ({ id: one.contentId, title: one.title, version: versionOf(one) }))
      .reverse(),
    piece: piece && {
      id: piece.contentId,
      title: piece.title,
      photoFilter: piece.photoFilter,
      matte,
      matteColour: matteColours[colour] ?? null,
      version: versionOf(piece),
    },
    brightness: Number(art.settings.brightness),
    warmth: Number(art.settings.color_temperature),
    slideshow: art.slideshow.value,
    behaviour: {
      uploadFault: behaviour.uploadFault,
      thumbnailFault: behaviour.thumbnailFault,
      confirmsWithId: behaviour.confirmsWithId,
      answersPings: behaviour.answersPings,
      finishesHandshakes: behaviour.finishesHandshakes,
      hasSlideshow: behaviour.hasSlideshow,
      confirmAfterMs: behaviour.confirmAfterMs,
    },
    eventLog: eventLog.events
      .slice(-MAX_LOG_LINES)
      .map(({ at, what, name }) => ({ at, what, name }))
      .reverse(),
  }
}

/** The values that users can choose on the page for two settings of `TvBehaviour`. */
export const faultChoices = { uploadFault: uploadFaults, thumbnailFault: thumbnailFaults }
