import { action, type Action } from 'easy-peasy'
import type { Orientation } from '../../../../shared/bridge/pictures'
import type { WindowTv } from '../../../window/savedTvs'

/** The data of the question after an upload: should the TV show the picture now? */
interface PromptFields {
  /** The TV that got the picture. */
  tv: WindowTv | null
  contentId: string | null
  categoryId: string | null
  /** The date under which the TV lists the piece. It is needed because TVs reuse the ids of deleted pieces. */
  version: string | null
  previewUrl: string | null
  orientation: Orientation
  /** True if the TV already had the picture. */
  alreadyThere: boolean
}

type Shown = { [Name in keyof PromptFields]?: PromptFields[Name] | null }

export interface ShowOnTvPromptState extends PromptFields {
  visible: boolean
  /** Increases with each question, so that a late answer to an earlier question doesn't close the current one. */
  turn: number
  show: Action<ShowOnTvPromptState, Shown>
  /** Closes the question. With a `turn`, closes only the question with this number. */
  hide: Action<ShowOnTvPromptState, number | void>
}

const hidden = {
  visible: false,
  tv: null,
  contentId: null,
  categoryId: null,
  version: null,
  previewUrl: null,
  orientation: 'landscape',
  alreadyThere: false,
} as const

export const createShowOnTvPromptState = (): ShowOnTvPromptState => ({
  ...hidden,
  turn: 0,
  show: action((state, shown) => {
    const { tv, contentId, categoryId, version, previewUrl, orientation, alreadyThere } = shown
    state.visible = true
    state.turn += 1
    state.tv = tv || null
    state.contentId = contentId || null
    state.categoryId = categoryId || null
    state.version = version || null
    state.previewUrl = previewUrl || null
    state.orientation = orientation === 'portrait' ? 'portrait' : 'landscape'
    state.alreadyThere = alreadyThere === true
  }),
  hide: action((state, turn) => {
    if (turn === undefined || turn === state.turn) Object.assign(state, hidden)
  }),
})
