import { setTimeout as pause } from 'node:timers/promises'
import type { Automation } from '../../shared/bridge/automations'
import type { Host } from '../host'
import { loggableMessageOf } from '../storage/loggable'
import { isUnderWay } from './runConditions'
import { reachTvsOf } from './automationTvs'

interface AccountRunTimes {
  /** The computers ask the account after different pauses of up to this time. */
  spread: number
  /** A computer that doesn't reach the TVs waits for this time, so that another one can go first. */
  away: number
  /** The longest time to wait for the account's answer. After that, the run begins without it. */
  answer: number
  /** The time between the account's confirmation and the check whether another computer has told it the same. */
  settle: number
  /** The first pause before the account is asked for the result of another computer's run. Each later one is longer. */
  result: number
}

const usualTimes: AccountRunTimes = {
  spread: 2_000,
  away: 30_000,
  answer: 5_000,
  settle: 1_000,
  result: 3_000,
}
const HOUR_MS = 3_600_000

/**
 * All computers of a user that are on want to do the planned runs of the account's automations. This class lets only one
 * of them do each run: the first one that reaches the TVs and tells the account so.
 */
export class AccountRuns {
  constructor(
    private readonly host: Pick<
      Host,
      'account' | 'automations' | 'settings' | 'scenes' | 'pool' | 'scheduler'
    >,
    private readonly times = usualTimes,
  ) {}

  /** Call before a run. Stores what the user's other computers have done to the automation. */
  async before(automation: Automation, isPlanned: boolean): Promise<void> {
    if (isPlanned) {
      const { spread, away } = this.times
      const isNear = await reachTvsOf(this.host, automation)
      await pause((isNear ? 0 : away) + Math.random() * spread)
    }
    await this.readAccount()
  }

  /** Tells the account that a run has begun here. False if another computer has begun it at the same moment. */
  async claim(automation: Automation, isPlanned: boolean): Promise<boolean> {
    const { account, automations } = this.host
    await inTime(this.times.answer, automations.sendChanges(automation, ['lastRunAt']))
    if (!isPlanned) return true
    await pause(this.times.settle)
    const list = await inTime(this.times.answer, account.getAutomations({ requireList: true }))
    const told = list?.find(({ id }) => id === automation.id)?.lastRunAt
    return !told || told === automation.lastRunAt
  }

  /** Reads the account until another computer has told it the result of a run, so that the user sees it here too. */
  follow(id: string): void {
    void this.followRun(id)
  }

  private async followRun(id: string): Promise<void> {
    for (let wait = this.times.result; wait < HOUR_MS; wait *= 2) {
      await pause(wait, null, { ref: false })
      await this.readAccount()
      const automation = await this.host.scheduler.getAutomationById(id)
      if (!automation || !isUnderWay(automation)) return
    }
  }

  private async readAccount(): Promise<void> {
    const userId = this.host.account.getSessionUser()?.id
    if (userId) await inTime(this.times.answer, this.host.automations.syncWithAccount(userId))
  }
}

/** Resolves with null if the request fails or takes too long, so that automations also run without internet. */
async function inTime<T>(ms: number, request: Promise<T>): Promise<T | null> {
  const answer = request.catch((error: unknown) => {
    console.warn(`[Scheduler] The account couldn't be asked about a run: ${loggableMessageOf(error)}`)
    return null
  })
  return Promise.race([answer, pause(ms, null, { ref: false })])
}
