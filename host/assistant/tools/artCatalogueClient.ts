import type { Configuration } from '../../configuration'
import { parseJsonWithoutLocalFiles } from '../../../shared/serverAnswers'
import { ToolError } from '../toolError'

const TIMEOUT_MS = 30_000

/** Reads the account server's art catalogues. This needs no sign-in. */
export class ArtCatalogueClient {
  constructor(private readonly server: Pick<Configuration, 'accountServer' | 'applicationIdentity'>) {}

  /** If the server answers with an error status, throws a `ToolError` with this status as its `cause`. */
  async apiGet(path: string, params: Record<string, unknown> = {}): Promise<unknown> {
    const url = new URL(path, this.server.accountServer)
    for (const [name, value] of Object.entries(params)) {
      if (value != null) url.searchParams.set(name, String(value))
    }
    const signal = AbortSignal.timeout(TIMEOUT_MS)
    const headers = { Accept: 'application/json', Authorization: this.server.applicationIdentity }
    try {
      const response = await fetch(url, { signal, headers })
      if (response.ok) return parseJsonWithoutLocalFiles(await response.text())
      await response.body?.cancel()
      throw new ToolError(`Orvella's server answered ${response.status} for ${path}`, {
        cause: response.status,
      })
    } catch (error) {
      if (error instanceof ToolError) throw error
      const problem = signal.aborted ? "didn't answer in time" : "can't be reached"
      throw new Error(`Orvella's server ${problem}. Try again in a moment.`, { cause: error })
    }
  }
}
