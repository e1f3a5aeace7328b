/** What goes wrong while a TV receives a picture. */
export const uploadFaults = [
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

/** What goes wrong while a TV hands out a thumbnail. */
export const thumbnailFaults = ['no length', 'too few bytes', 'too many bytes', 'byte by byte'] as const
export type ThumbnailFault = (typeof thumbnailFaults)[number]

/** How a TV treats one question, in place of its usual answer. What is left out stays as usual. */
export interface AnswerPlan {
  /** It never answers. */
  silent?: boolean
  /** It answers, but does nothing of what was asked. */
  idle?: boolean
  /** It refuses with this code; an empty text stands for a refusal without a code. */
  error?: string | number
  delayMs?: number
  /** How often the answer is sent. */
  copies?: number
  /** The id that the answer carries; null for none. */
  id?: string | null
  /** The name that the answer carries. */
  event?: string
  /** Laid over the answer's own members. */
  fields?: Record<string, unknown>
}

/** Everything that differs from TV to TV. Every member may be changed while the TV runs. */
export interface TvBehaviour {
  /** What it tells about itself; `version` is the one outside the device. */
  version: string
  device: Record<string, string>
  /** Answers plain HTTP on the secure port as well. */
  plainOnSecurePort: boolean
  /** What "/api/v2/art/list" answers: nothing (404), or a list in one of several forms. */
  httpArtList: 'missing' | 'list' | 'text' | 'data' | 'without list' | 'not json'

  /** Older TVs ask on the art channel itself, newer ones hand out a token first. */
  pairing: 'allow' | 'token'
  /** What the person in front of the TV does; "ask" leaves the choice to whoever holds the TV's controls. */
  person: 'ask' | 'allows' | 'denies'
  /** How long the Allow prompt stands. */
  promptMs: number
  /** How the end of that time is told; null for silence. */
  timeOutEvent: 'ms.channel.timeOut' | 'ms.channel.timeout' | null
  /** Sends a connect event without the token before the one that carries it. */
  tokenComesLate: boolean
  finishesHandshakes: boolean
  answersPings: boolean

  /** The version that the art application tells; null when it refuses to. */
  apiVersion: string | null
  /** The TV's standing treatment of requests, by their names. */
  answers: Record<string, AnswerPlan>
  /** The range from which the time before an answer is drawn. */
  answerAfterMs: [number, number]
  /** Many answers have two names in use. */
  answerNames: 'first' | 'second'
  /** Lists inside answers, as JSON text or as they are. */
  lists: 'text' | 'plain'
  hangs: 'landscape' | 'portrait'
  photoFilters: string[]
  hasSlideshow: boolean

  upload: 'in one frame' | 'side socket' | 'secure side socket'
  uploadFault: UploadFault | null
  /** The address that the TV gives for its side sockets; null for its own. */
  announcedIp: string | null
  /** Whether the confirmation of a picture names the upload. */
  confirmsWithId: boolean
  confirmAfterMs: number
  /** How long a new piece is missing from the list. */
  listAfterMs: number
  /** The date under which a new piece is listed: the one that came with it, that of the TV's own clock, or none. */
  dates: 'as sent' | 'own clock' | 'none'
  clockOffBySeconds: number
  /** Gives the id of a deleted piece to the next one. */
  reusesIds: boolean
  /** Refuses the first thumbnail after an upload. */
  busyAfterUpload: boolean

  thumbnails: 'in one frame' | 'side socket' | 'secure side socket'
  thumbnailHeader: 'short' | 'long'
  thumbnailFault: ThumbnailFault | null

  /** A sleeping TV refuses connections, takes them and says nothing, or goes on answering. */
  asleep: 'refuses' | 'silent' | 'answers'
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
    ...refused('get_thumbnail'),
    ...silent(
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
  busyAfterUpload: false,
  thumbnails: 'secure side socket',
  thumbnailHeader: 'short',
  thumbnailFault: null,
  asleep: 'refuses',
  wakesAfterMs: 2500,
}

function silent(...requests: string[]): Record<string, AnswerPlan> {
  return Object.fromEntries(requests.map((request) => [request, { silent: true }]))
}

function refused(...requests: string[]): Record<string, AnswerPlan> {
  return Object.fromEntries(requests.map((request) => [request, { error: '-9' }]))
}

const legacyOnly = refused(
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
  answers: legacyOnly,
  answerNames: 'second',
}

const frame2019: TvBehaviour = {
  ...frame2021,
  device: { ...samsung2024.device, modelName: 'QE49LS03R', model: '19_SIM', firmwareVersion: 'T-SIM19-1540' },
  apiVersion: '0.97',
  answers: { ...legacyOnly, ...silent('get_artmode_status') },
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

export const kinds = {
  'frame-2019': frame2019,
  'frame-2021': frame2021,
  'frame-2022': frame2022,
  'frame-2024': samsung2024,
  /** No Frame by its own account, but with an art mode. */
  'samsung-2025': samsung2025,
  /** Pairs like the others and then answers no question about art. */
  'samsung-2025-without-art': { ...samsung2025, answers: silent('api_version', 'get_artmode_status') },
  /** Found only by its address. */
  'samsung-2024': { ...samsung2024, device: { ...samsung2024.device, FrameTVSupport: 'false' } },
  'other-maker': {
    ...samsung2024,
    device: { modelName: 'Panel 55', model: 'P55', type: 'SmartTV', OS: 'Linux', resolution: '3840x2160' },
  },
} satisfies Record<string, TvBehaviour>

export type TvKind = keyof typeof kinds
