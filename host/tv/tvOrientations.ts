import type { TvConnection } from './connection/tvConnection'
import type { SavedTvCorrections } from './savedTvCorrections'
import { isTvRefusal } from './tvRefusals'

/**
 * Some TVs can't tell how they hang. Each question to them takes seconds, so they are asked again only after this time.
 */
const ASK_SILENT_TV_AGAIN_MS = 10 * 60_000

/**
 * Asks TVs how they hang, and saves the answers in the records of the saved TVs. A TV's record is the only place where
 * Orvella looks up its orientation. TVs don't report by themselves that somebody has turned them on their mount.
 */
export class TvOrientations {
  private readonly questions = new WeakMap<TvConnection, Promise<void>>()
  private readonly answering = new WeakSet<TvConnection>()
  private readonly silentSince = new WeakMap<TvConnection, number>()

  constructor(private readonly records: Pick<SavedTvCorrections, 'saveReportedOrientation'>) {}

  /**
   * Never rejects: if the TV doesn't answer, its saved orientation stays. A TV that has never told its orientation is
   * asked only every ten minutes.
   */
  update(connection: TvConnection): Promise<void> {
    const asked = this.questions.get(connection)
    if (asked) return asked
    if (Date.now() - (this.silentSince.get(connection) ?? 0) < ASK_SILENT_TV_AGAIN_MS)
      return Promise.resolve()
    const question = this.readAndSaveOrientation(connection)
      .catch(() => {})
      .finally(() => this.questions.delete(connection))
    this.questions.set(connection, question)
    return question
  }

  private async readAndSaveOrientation(connection: TvConnection): Promise<void> {
    const orientation = await connection.settings.getCurrentRotation().catch((error: unknown) => {
      if (isTvRefusal(error)) return null
      throw error
    })
    if (orientation) {
      this.answering.add(connection)
      const { currentTv } = connection
      if (currentTv) await this.records.saveReportedOrientation(currentTv, orientation)
    } else if (!this.answering.has(connection)) {
      // Only a TV that has never told its orientation counts as silent. Any other may only be busy.
      this.silentSince.set(connection, Date.now())
    }
  }
}
