import { thumbnailFaults, uploadFaults } from '../tv/behaviour'
import { matteColours } from '../tv/artAppAnswers'
import type { Piece } from '../tv/gallery'
import type { SimulatedTv } from '../tv/simulatedTv'
import type { Place } from './hanging'

const MAX_LOG_LINES = 40

/**
 * The version is part of the picture's address on the page. It changes when another picture gets the same id, so that
 * the page loads the new picture.
 */
const versionOf = ({ work, imageDate, listedFrom }: Piece) => `${work ?? ''}${imageDate}${listedFrom}`

/** The data about one TV that the home's page shows. */
export function viewOf(tv: SimulatedTv, place: Place) {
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
    /** The newest comes first. */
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

/** The options that the page offers for these settings. */
export const choices = { uploadFault: uploadFaults, thumbnailFault: thumbnailFaults }
