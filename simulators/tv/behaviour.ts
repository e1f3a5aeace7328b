/**
 * The faults that can occur while a TV receives a picture. With "storage is full", the TV refuses all new pictures.
 * Like real TVs, it doesn't say why.
 */
export const uploadFaults = [
  'storage is full',
  'never ready',
  'ready for another id',
  'unreadable address',
  'port is no number',
  'port is closed',
  'stops half-way',
  'never reads',
  'never confirms',
  'confirms another picture',
  'drops the channel',
  'drops the channel and reads on',
  'drops the channel with the picture kept',
  'loses power',
] as const
export type UploadFault = (typeof uploadFaults)[number]

/** The faults that can occur while a TV sends a thumbnail. */
export const thumbnailFaults = ['no length', 'too few bytes', 'too many bytes', 'byte by byte'] as const
export type ThumbnailFault = (typeof thumbnailFaults)[number]

/** Changes how a TV answers a request. Fields that aren't set have no effect. */
export interface AnswerPlan {
  /** If true, the TV doesn't answer. It still carries out requests to the art app. */
  silent?: boolean
  /** The TV refuses with this code. An empty string is a refusal without a code. */
  error?: string | number
  delayMs?: number
  /** The request id that the TV puts into the answer, instead of the right one. With null, the answer has no id. */
  id?: string | null
  /** The event name that the TV puts into the answer, instead of the usual one. */
  event?: string
  /** Replaces or adds fields of the answer. */
  fields?: Record<string, unknown>
}

/** How a TV behaves, including its simulated faults. All of these settings can be changed while the TV is running. */
export interface TvBehaviour {
  /** `version` and `device` are parts of the TV's answer to a request for its device information. */
  version: string
  device: Record<string, string>
  /** If true, the TV also answers unencrypted HTTP on the secure port. */
  plainOnSecurePort: boolean
  /** The answer to "/api/v2/art/list": a 404, the list in one of three formats, or an answer without a list. */
  httpArtList: 'missing' | 'list' | 'text' | 'data' | 'without list' | 'not json'

  /**
   * How clients get access to the art app. "allow": the TV asks the user when a new client opens the art channel, as
   * older models do. "token": the client needs a token, as with newer models.
   */
  pairing: 'allow' | 'token'
  /**
   * What the person in front of the TV answers when the TV asks whether to allow a client. With "ask", the TV waits for
   * an answer from the test or from the page of the simulated home.
   */
  person: 'ask' | 'allows' | 'denies'
  /** How long the TV's prompt waits for an answer before it times out. */
  promptMs: number
  /** The event that the TV sends when its prompt has timed out. Null for none. */
  timeOutEvent: 'ms.channel.timeOut' | 'ms.channel.timeout' | null
  /** If true, the TV already sends connect events before the user has allowed the client, without a usable token. */
  tokenComesLate: boolean
  finishesHandshakes: boolean
  answersPings: boolean

  /** The version of the art app. With null, the TV refuses requests for the version. */
  apiVersion: string | null
  /** Changes the answers to certain requests. The keys are the names of the requests. */
  answers: Record<string, AnswerPlan>
  /** The shortest and the longest time before an answer. */
  answerAfterMs: [number, number]
  /**
   * For many answers, the name depends on the TV's model. This setting chooses one of the two names that
   * `artAppAnswers.ts` lists for each of them.
   */
  answerNames: 'first' | 'second'
  /** Whether lists in answers are sent as JSON texts or as plain arrays. */
  lists: 'text' | 'plain'
  hangs: 'landscape' | 'portrait'
  photoFilters: string[]
  hasSlideshow: boolean

  upload: 'in one frame' | 'side socket' | 'secure side socket'
  uploadFault: UploadFault | null
  /** The IP address to which the TV sends clients for transfers of pictures. With null, its real address. */
  announcedIp: string | null
  /** Whether the confirmation of a received picture contains the id of the upload. */
  confirmsWithId: boolean
  confirmAfterMs: number
  /** How long after its upload a piece appears in the list of art. */
  listAfterMs: number
  /**
   * The date that the list of art contains for a new piece: the date that was sent with the picture, the time of the
   * TV's own clock, or no date.
   */
  dates: 'as sent' | 'own clock' | 'none'
  clockOffBySeconds: number
  /** If true, new pieces get the ids of deleted ones. */
  reusesIds: boolean

  thumbnails: 'in one frame' | 'side socket' | 'secure side socket'
  thumbnailHeader: 'short' | 'long'
  thumbnailFault: ThumbnailFault | null

  /** What the TV does with new connections while it is asleep: refuse them, or accept them without ever answering. */
  asleep: 'refuses' | 'silent'
  wakesAfterMs: number
}

const samsung2024: TvBehaviour = {
  version: '2.0.25',
  device: {
    modelName: 'QE55LS03D',
    model: '24_SIM',
    type: 'Samsung SmartTV',
    OS: 'Tizen',
    FrameTVSupport: 'true',
    firmwareVersion: 'T-SIM24-1300',
    resolution: '3840x2160',
    networkType: 'wireless',
  },
  plainOnSecurePort: false,
  httpArtList: 'missing',
  pairing: 'token',
  person: 'ask',
  promptMs: 30_000,
  timeOutEvent: 'ms.channel.timeOut',
  tokenComesLate: false,
  finishesHandshakes: true,
  answersPings: true,
  apiVersion: '4.1.0.0',
  answers: {
    ...refusedRequests('get_thumbnail'),
    ...unansweredRequests(
      'get_auto_rotation_status',
      'set_auto_rotation_status',
      'get_brightness',
      'get_color_temperature',
      'get_motion_timer',
      'get_motion_sensitivity',
      'get_brightness_sensor_setting',
    ),
  },
  answerAfterMs: [0, 0],
  answerNames: 'first',
  lists: 'text',
  hangs: 'landscape',
  photoFilters: ['None', 'Ink', 'Mono', 'Sepia', 'Watercolor', 'Oil', 'Pen', 'Vintage', 'Cool'],
  hasSlideshow: true,
  upload: 'secure side socket',
  uploadFault: null,
  announcedIp: null,
  confirmsWithId: true,
  confirmAfterMs: 0,
  listAfterMs: 0,
  dates: 'as sent',
  clockOffBySeconds: 0,
  reusesIds: true,
  thumbnails: 'secure side socket',
  thumbnailHeader: 'short',
  thumbnailFault: null,
  asleep: 'refuses',
  wakesAfterMs: 2500,
}

function unansweredRequests(...requests: string[]): Record<string, AnswerPlan> {
  return Object.fromEntries(requests.map((request) => [request, { silent: true }]))
}

function refusedRequests(...requests: string[]): Record<string, AnswerPlan> {
  return Object.fromEntries(requests.map((request) => [request, { error: '-9' }]))
}

const refusesNewerRequests = refusedRequests(
  'get_thumbnail_list',
  'get_artmode_settings',
  'get_slideshow_status',
  'set_slideshow_status',
)

const frame2022: TvBehaviour = {
  ...samsung2024,
  device: { ...samsung2024.device, modelName: 'QE50LS03B', model: '22_SIM', firmwareVersion: 'T-SIM22-1622' },
  pairing: 'allow',
  upload: 'side socket',
  thumbnails: 'side socket',
}

const frame2021: TvBehaviour = {
  ...frame2022,
  device: { ...samsung2024.device, modelName: 'QE43LS03A', model: '21_SIM', firmwareVersion: 'T-SIM21-2109' },
  apiVersion: null,
  answers: refusesNewerRequests,
  answerNames: 'second',
}

const frame2019: TvBehaviour = {
  ...frame2021,
  device: { ...samsung2024.device, modelName: 'QE49LS03R', model: '19_SIM', firmwareVersion: 'T-SIM19-1540' },
  apiVersion: '0.97',
  answers: { ...refusesNewerRequests, ...unansweredRequests('get_artmode_status') },
  upload: 'in one frame',
  confirmsWithId: false,
  thumbnails: 'in one frame',
}

const samsung2025 = {
  ...samsung2024,
  device: {
    ...samsung2024.device,
    modelName: 'QE55Q60F',
    model: '25_SIM',
    FrameTVSupport: 'false',
    firmwareVersion: 'T-SIM25-1101',
  },
}

export const tvKinds = {
  'frame-2019': frame2019,
  'frame-2021': frame2021,
  'frame-2022': frame2022,
  'frame-2024': samsung2024,
  /** This TV has Art Mode, although it reports that it isn't a Frame. */
  'samsung-2025': samsung2025,
  /**
   * This TV can be paired like the others, but doesn't answer when it is asked for the version of its art app or for
   * its Art Mode.
   */
  'samsung-2025-without-art': {
    ...samsung2025,
    answers: unansweredRequests('api_version', 'get_artmode_status'),
  },
  /**
   * A scan ignores this TV, because it reports that it isn't a Frame and was built before 2025. Users can add it only
   * by its address.
   */
  'samsung-2024': { ...samsung2024, device: { ...samsung2024.device, FrameTVSupport: 'false' } },
  'other-maker': {
    ...samsung2024,
    device: { modelName: 'Panel 55', model: 'P55', type: 'SmartTV', OS: 'Linux', resolution: '3840x2160' },
  },
} satisfies Record<string, TvBehaviour>

export type TvKind = keyof typeof tvKinds
