import { setTimeout as pause } from 'node:timers/promises'
import { stepsOf } from '../../../shared/automations/automationActions'
import { isOriginalOnlyOnThisComputer } from '../../../shared/artwork/isOriginalOnlyOnThisComputer'
import type { Automation } from '../../../shared/bridge/automations'
import type { LocalArtifact } from '../../../shared/bridge/library'
import type { Host } from '../../host'
import { loggableMessageOf } from '../../storage/toLoggable'
import { countPhotosElsewhere } from '../account/photosOnOtherComputers'
import { isUnderWay } from './runConditions'
import { findStepTypeDefinition } from '../steps/stepTypes'
import { reachOrWakeAnyTvForPlannedRun, tvKeysOfAutomation } from './automationTvs'

interface WaitTimes {
  /**
   * The longest random wait before a planned run. It keeps the user's computers from starting the run at the same
   * moment.
   */
  randomWait: number
  /**
   * The additional wait on a computer that can't reach the automation's TVs, so that another computer can run the
   * automation first.
   */
  outOfReachWait: number
  /**
   * The additional wait on a computer that isn't the best one for the run, so that a better one can run it first. Some
   * computers wait twice as long, see `countWaitsForBetterComputers`.
   */
  notBestWait: number
  /** The longest time to wait for the account's answer. After that, the run goes on without the answer. */
  accountTimeout: number
  /**
   * The additional time in which the window can renew the user's access token. If the window is closed, its page may
   * have to load first.
   */
  tokenTimeout: number
  /** The pause between telling the account about a run and checking whether another computer has begun the same run. */
  checkDelay: number
  /**
   * The first pause before the account is asked for the result of another computer's run. Each later pause is longer.
   */
  firstResultWait: number
}

const usualTimes: WaitTimes = {
  randomWait: 2_000,
  outOfReachWait: 40_000,
  notBestWait: 10_000,
  accountTimeout: 5_000,
  tokenTimeout: 20_000,
  checkDelay: 1_000,
  firstResultWait: 3_000,
}
const HOUR_MS = 3_600_000

/**
 * Makes sure that only one of a user's computers does each planned run of the account's automations. Usually, it is the
 * first one that reaches a TV of the automation. A computer that can't reach the account does the run anyway.
 */
export class RunCoordinator {
  constructor(
    private readonly host: Pick<
      Host,
      | 'account'
      | 'accountDataSync'
      | 'automations'
      | 'settings'
      | 'scenes'
      | 'pool'
      | 'scheduler'
      | 'pictureCycles'
      | 'library'
    >,
    private readonly times = usualTimes,
  ) {}

  /**
   * Syncs with the account, because another computer may have changed the automation or run it already. Also resolves
   * if the account can't be reached or takes too long. Only the first sync of a planned run waits for a new access
   * token. Its second sync would only delay the run again, and after "Run Now", the user is waiting.
   */
  syncAccountBeforeRun({ isFirstOfPlannedRun = false } = {}): Promise<void> {
    const { times } = this
    return syncAutomationsInTime(this.host, isFirstOfPlannedRun ? times : { ...times, tokenTimeout: 0 })
  }

  /**
   * Before a planned run, syncs the TVs, the walls and their scenes, because the user may have changed them on another
   * computer. Then connects the automation's TVs, which may switch them on, and waits for a random time, so that the
   * user's computers don't begin together. Waits longer if another computer may be better for the run, and also
   * resolves if no TV can be reached.
   */
  async reachTvsAndWaitForTurn(automation: Automation): Promise<void> {
    await resultInTimeOrNull(this.times.accountTimeout, this.host.accountDataSync.syncAll())
    await pause((await this.waitTimeFor(automation)) + Math.random() * this.times.randomWait)
  }

  private async waitTimeFor(automation: Automation): Promise<number> {
    const { outOfReachWait, notBestWait } = this.times
    const isReached = await reachOrWakeAnyTvForPlannedRun(this.host, automation)
    const wait = (await this.countWaitsForBetterComputers(automation)) * notBestWait
    if (isReached) return wait
    // If the TVs are off, no computer reaches them. A computer at home should then do the run, because only such a
    // computer can change the missed settings when the TVs are on again.
    const isProbablyHome = tvKeysOfAutomation(this.host, automation).some((tv) =>
      this.host.pool.wasOnSinceStartOrComputerSleep(tv),
    )
    return isProbablyHome ? notBestWait + wait : outOfReachWait
  }

  /**
   * How often this computer waits for `notBestWait` before the run: 0 if it is the best one for the run, 1 if another
   * computer may be better, and 2 if another computer has more of the user's own photos.
   */
  private async countWaitsForBetterComputers({ id, action }: Automation): Promise<0 | 1 | 2> {
    const { scenes } = this.host
    for (const step of stepsOf(action)) {
      const definition = findStepTypeDefinition(step)
      // Another computer may have a newer version of Orvella, which knows this type of step.
      if (!definition) return 1
      // If a piece of the scene was deleted from its TV, only a computer that knows the piece's source can send it
      // again.
      if (step.type === 'show-scene') {
        if (!scenes.get(step.params.sceneId)?.items.every(({ source }) => source)) return 1
      }
      // A sync leaves out the user's own photos whose files are on another computer.
      if (step.type === 'sync-collection') {
        const ownPhotos = await this.findOwnPhotos([step.params.collectionId])
        if (ownPhotos.length < countPhotosElsewhere(step.params, { localArtifacts: ownPhotos })) return 2
      }
      // Each computer only knows the random pictures that it has picked itself, and only recognises the pictures with a
      // crop or mat that it has sent itself. So the computer that did the last run also does the next one. Another
      // computer would repeat pictures before all were shown, or send pictures that are on the TV already. A computer
      // with photos that the others don't have is an exception, so that these photos are shown, too.
      if ('showArt' in definition && !(await this.didLastRun(id))) {
        const collectionIds = step.type === 'display-random-artwork' ? step.params.collectionIds : []
        if ((await this.findOwnPhotos(collectionIds)).length === 0) return 1
      }
    }
    return 0
  }

  /** Whether this computer did the last run of the automation. Also true if the automation has never run. */
  private async didLastRun(id: string): Promise<boolean> {
    const { scheduler, pictureCycles } = this.host
    const lastRunAt = (await scheduler.findAutomationVisibleToUser(id))?.lastRunAt
    return !lastRunAt || pictureCycles.hasThisComputerRunSince(id, lastRunAt)
  }

  /**
   * Returns the photos of these collections that other computers can't show. Empty if the library can't be read, for
   * example because its drive is disconnected.
   */
  private async findOwnPhotos(collectionIds: readonly string[] = []): Promise<LocalArtifact[]> {
    const { library } = this.host
    const files = await library
      .requireLibrary()
      .then(() => Promise.all(collectionIds.map((id) => library.getLocalArtifacts(id))))
      .catch(() => [])
    return files.flat().filter(isOriginalOnlyOnThisComputer)
  }

  /**
   * Tells the account that a run has begun here. Returns false if another computer does the same run instead. `due` is
   * the planned time, or null for a run that was started by hand.
   */
  async claimRun(automation: Automation, due: number | null): Promise<boolean> {
    const isOurs = await this.claimRunOnAccount(automation, due)
    if (isOurs) this.host.pictureCycles.noteRun(automation.id)
    return isOurs
  }

  private async claimRunOnAccount(automation: Automation, due: number | null): Promise<boolean> {
    const { account, automations } = this.host
    const sending = automations.sendNowOrLater(automation, ['lastRunAt'])
    const answer = await resultInTimeOrNull(this.times.accountTimeout, sending)
    if (due === null) return true
    await pause(this.times.checkDelay)
    const list = await resultInTimeOrNull(
      this.times.accountTimeout,
      account.getAutomations({ requireList: true }),
    )
    const told = Date.parse(list?.find(({ id }) => id === automation.id)?.lastRunAt ?? '')
    // If the account couldn't store the time of this run, it still has the time of an earlier one, and this run goes
    // on. The times are compared as numbers, because the account may write them in another form. It may also store
    // only whole seconds, so the time in its answer counts as well.
    const isOurs = [automation, answer].some((one) => Date.parse(one?.lastRunAt ?? '') === told)
    return !(told >= due) || isOurs
  }

  /**
   * Reads the account until it has the result of another computer's run, so that the user sees the result here too.
   * Gives up after less than two hours.
   */
  pollResultOfOtherComputer(id: string): void {
    void this.syncUntilRunHasEnded(id)
  }

  private async syncUntilRunHasEnded(id: string): Promise<void> {
    for (let wait = this.times.firstResultWait; wait < HOUR_MS; wait *= 2) {
      await pause(wait, null, { ref: false })
      await this.syncAccountBeforeRun()
      const automation = await this.host.scheduler.findAutomationVisibleToUser(id)
      if (!automation || !isUnderWay(automation)) return
    }
  }
}

/**
 * Syncs the automations with the account. Never throws: if the sync fails or takes too long, the caller goes on with
 * the automations that this computer has.
 */
export async function syncAutomationsInTime(
  { account, automations }: Pick<Host, 'account' | 'automations'>,
  { accountTimeout, tokenTimeout }: Pick<WaitTimes, 'accountTimeout' | 'tokenTimeout'> = usualTimes,
): Promise<void> {
  const userId = account.getSessionUser()?.id
  if (!userId) return
  const synced = resultOrNull(account.waitForFirstToken().then(() => automations.syncWithAccount(userId)))
  await resultInTimeOrNull(accountTimeout, synced)
  if (account.isWaitingForToken) await resultInTimeOrNull(tokenTimeout, synced)
}

/** Resolves with null if the request fails or takes too long, so that automations also run without internet. */
const resultInTimeOrNull = <T>(ms: number, request: Promise<T>): Promise<T | null> =>
  Promise.race([resultOrNull(request), pause(ms, null, { ref: false })])

const resultOrNull = <T>(request: Promise<T>): Promise<T | null> =>
  request.catch((error: unknown) => {
    console.warn(`[Scheduler] The account couldn't be asked about a run: ${loggableMessageOf(error)}`)
    return null
  })
