/*
 * Filters the automations down to those whose targets include the given TV, and lists each with
 * its icon, timing, last run and problem. The panel gets the scenes once and hands them to two
 * consumers: the filter, which looks up scenes by id to find the TVs concerned, and the problem
 * texts. `useAutomationsOnTv` collects the other facts about the home from the store.
 */
import type { CSSProperties } from 'react'
import { findTvKeysOfAutomation } from '../../../shared/automations/automationTarget'
import type { Automation } from '../../../shared/bridge/automations'
import type { Scene } from '../../../shared/bridge/scenesAndWalls'
import { tvKeyOf, type TvKey } from '../../../shared/tvKeys'
import { useStoreState } from '../../appStore'
import { actionLook } from '../../automations/actionLook'
import { useDescribeProblem } from '../../automations/automationProblems'
import { describeLastRun, describeTiming } from '../../automations/automationSummaries'
import { useAutomations } from '../../automations/useAutomations'
import { useScenes } from '../../scenes/useScenes'
import { automationIconInInspector } from './automationIconInInspector'
import styles from './TvArtInspector.module.css'

/** Lists the automations that run on this TV. */
export function TvAutomationsPanel({ tvKey }: { tvKey: TvKey | null }) {
  const [scenes] = useScenes()
  const { automations, isLoading } = useAutomationsOnTv(tvKey, scenes)
  const describeProblem = useDescribeProblem(scenes)
  // The note waits for the end of loading, so that it doesn't flash up before the data is there.
  // Automations that are already found are listed even while `isLoading` is true.
  return (
    <section>
      <h2>Automations</h2>
      {!isLoading && automations.length === 0 && <p className={styles.note}>None scheduled</p>}
      {automations.length > 0 && (
        <ul className={styles.automations}>
          {automations.map((automation) => {
            const Icon = automationIconInInspector(automation.action?.type)
            const lastRun = describeLastRun(automation)
            const problem = describeProblem(automation)
            return (
              <li
                key={automation.id}
                className={automation.enabled ? undefined : styles.paused}
                style={{ '--action-color': actionLook(automation.action).pill.color } as CSSProperties}
              >
                <Icon aria-hidden />
                <span>
                  {automation.name || 'Untitled automation'}
                  <span className={styles.when}>{describeTiming(automation)}</span>
                  {lastRun && <span className={styles.lastRun}>{lastRun}</span>}
                  {problem && <span className={styles.lastRun}>{problem.text}</span>}
                </span>
              </li>
            )
          })}
        </ul>
      )}
    </section>
  )
}

function useAutomationsOnTv(tvKey: TvKey | null, scenes: readonly Scene[] | null) {
  const { automations, isLoading } = useAutomations()
  const tvs = useStoreState((state) => state.tvManagement.selectedTVs)
  const primaryTvKey = useStoreState((state) => state.primaryTvKey.value)
  const walls = useStoreState((state) => state.walls.items)
  const home = {
    tvKeys: tvs.map(tvKeyOf),
    primaryTvKey,
    walls,
    // Gives undefined for an unknown id, and also while the scenes are null.
    findScene: (id: string) => scenes?.find((scene) => scene.id === id),
  }
  // Without a TV key nothing matches, so the list is empty.
  const isHere = (automation: Automation) =>
    tvKey !== null && findTvKeysOfAutomation(automation, home).includes(tvKey)
  // The scenes count as part of the loading: until they arrive, `findScene` finds nothing, and
  // 'None scheduled' could be wrong for a TV that is only reached through a scene.
  return { automations: automations.filter(isHere), isLoading: isLoading || scenes === null }
}
