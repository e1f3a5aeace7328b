import type { PaintingOrder } from '../../shared/bridge/aiArt'
import type { Orientation } from '../../shared/bridge/pictures'
import { isWebPage } from '../../shared/serverAnswers'
import { hostBridge } from '../bridge'
import { apiClient } from '../window/account/apiClient'
import { apiPath } from '../window/account/apiPath'
import { RequestFailure } from '../window/requestFailure'
import type { PaintingRow } from './paintingArtwork'

/** A style that the user can choose for a painting. The account server decides which styles there are. */
export interface AiStyle {
  id: string
  label: string
  group: 'style' | 'artist'
  imageUrl?: string | null
}

export interface AiExample {
  key: string
  kind: 'photo' | 'text'
  subject?: string | null
  scene?: string | null
  style: string
  orientation: Orientation
  thumbUrl: string
  detailUrl?: string | null
}

/** The user's allowance of paintings for the current month. */
export interface AiUsage {
  remaining: number
  limit: number
  resetsAt?: string | null
}

export interface AiOptions {
  styles: AiStyle[]
  examples: AiExample[]
  usage?: AiUsage | null
}

export interface PaintingAnswer {
  url: string
  thumbUrl?: string | null
  width: number
  height: number
  usage?: AiUsage | null
  /** The painting in the user's account. Null or missing if the server made the painting but didn't store it. */
  saved?: { id: string } | null
}

interface PaintingPage {
  paintings: PaintingRow[]
  total?: number | null
}

const optionsTimeoutMs = 15_000
/** How long the application waits for a painting. Most paintings take about a minute, but some take several minutes. */
const paintingTimeoutMs = 240_000

/**
 * Whether the account server has answered that it doesn't offer AI art. After any other failure, this isn't known. An
 * answer that is a web page comes from somewhere else, for example from the login page of a hotel's network.
 */
export const isAiArtNotOfferedError = (error: unknown): boolean =>
  error instanceof RequestFailure && (error.status === 404 || error.status === 403) && !isWebPage(error.body)

export const aiArtApi = {
  async getOptions(): Promise<AiOptions> {
    const path = '/api/ai-art/options'
    return (await apiClient.get<AiOptions>(path, undefined, undefined, optionsTimeoutMs)).body
  },

  async generate(order: PaintingOrder): Promise<PaintingAnswer> {
    const method = 'POST'
    const path = '/api/ai-art/generate'
    const { body } = await apiClient.send<PaintingAnswer | null>({
      method,
      path,
      timeoutMs: paintingTimeoutMs,
      deliver: (authorization) => hostBridge.aiArt.order(order, authorization),
    })
    if (!body?.url) throw new RequestFailure('The answer holds no painting', method, path)
    return body
  },

  async listPaintings({ limit = 50, offset = 0 } = {}): Promise<PaintingPage> {
    return (await apiClient.get<PaintingPage>('/api/ai-art/paintings', { limit, offset })).body
  },

  async deletePainting(id: string): Promise<void> {
    await apiClient.delete(apiPath`/api/ai-art/paintings/${id}`)
  },
}
