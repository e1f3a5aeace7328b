import { useMemo } from 'react'
import { CalendarClock, Plus } from 'lucide-react'
import toast from 'react-hot-toast'
import { hasOneTimeRunStarted } from '../../shared/automations/automationTiming'
import type { Automation } from '../../shared/bridge/automations'
import { tvKeyOf } from '../../shared/tvKeys'
import { tvNameOf } from '../../shared/tvName'
import { filterPickableCollections } from '../collections/pickableCollections'
import { useUserCollections } from '../collections/useUserCollections'
import { collectionsById } from '../collections/userCollection'
import { Button } from '../parts/Button'
import { EmptyState } from '../parts/EmptyState'
import { Screen } from '../parts/Screen'
import { Spinner } from '../parts/Spinner'
import { useScenes } from '../scenes/useScenes'
import { useStoreState } from '../appStore'
import { useStateKeptInHistory } from '../window/history/useStateKeptInHistory'
import { AutomationCard } from './AutomationCard'
import { useDescribeProblem } from './automationProblems'
import { describeAutomationAction } from './automationSummaries'
import { automationRunType } from './automationRunType'
import type { AutomationFormState } from './form/formState'
import { saveAutomation } from './saveAutomation'
import { useAutomationActions } from './useAutomationActions'
import { useAutomations } from './useAutomations'
import { AutomationWizard } from './wizard/AutomationWizard'
import styles from './AutomationsScreen.module.css'

/** The automation that is open in the wizard. `automation` is null while the user creates a new one. */
type Edited = { automation: Automation | null; openedAt: number }

export function AutomationsScreen() {
  const { automations, isLoading, reload } = useAutomations()
  const { collections: all, hasLoaded } = useUserCollections()
  const collections = useMemo(() => collectionsById(filterPickableCollections(all)), [all])
  const tvs = useStoreState((state) => state.tvManagement.selectedTVs)
  const [scenes] = useScenes()
  const walls = useStoreState((state) => state.walls.items)
  const describeProblem = useDescribeProblem(scenes)
  const primaryKey = useStoreState((state) => state.primaryTvKey.value)
  const orientationMode = useStoreState((state) => state.orientationMode.value)
  const primary = primaryKey ? tvs.find((tv) => tvKeyOf(tv) === primaryKey) : undefined
  const primaryTvName = primary ? tvNameOf(primary) : null

  const [edited, setEdited] = useStateKeptInHistory<Edited | null>('edited automation', () => null)
  const { runningIds, runNow, toggle, remove } = useAutomationActions(reload, (automation) =>
    describeAutomationAction(automation, collections, tvs),
  )

  const create = () => {
    if (primaryKey) setEdited({ automation: null, openedAt: Date.now() })
    else toast.error('Set a primary TV before creating automations')
  }
  const stepContext = { collections, isIncomplete: !hasLoaded, scenes, orientationMode, primaryTvName }
  const save = async (form: AutomationFormState) => {
    if (!(await saveAutomation(form, edited?.automation ?? null, stepContext))) return
    // While the automation was being saved, the user may have opened another one. The wizard then stays open.
    setEdited((now) => (now === edited ? null : now))
    await reload()
  }

  return (
    <Screen title="Automations">
      {isLoading ? (
        <p className={styles.loading}>
          <Spinner /> Loading automations...
        </p>
      ) : automations.length === 0 ? (
        <EmptyState
          icon={<CalendarClock />}
          title="Build your first automation"
          action={
            <Button variant="primary" icon={<Plus />} onClick={create}>
              Create Automation
            </Button>
          }
        >
          Create repeating actions for your primary TV, like collection syncs, slideshow changes, or display
          tweaks.
          {tvs.length === 0 && <p className={styles.hint}>First add a TV under “My TVs” on the left</p>}
          {!primaryKey && (
            <p className={styles.hint}>
              Choose a primary TV in the TV details screen before creating automations
            </p>
          )}
        </EmptyState>
      ) : (
        <>
          <div className={styles.cards}>
            <button type="button" className={styles.create} onClick={create}>
              <Plus aria-hidden /> Create Automation
            </button>
          </div>
          {sectionsOf(automations).map(([title, records]) => (
            <section key={title} className={styles.section}>
              <h2>
                {title} <span>{records.length}</span>
              </h2>
              <ul className={styles.cards}>
                {records.map((automation) => (
                  <li key={automation.id}>
                    <AutomationCard
                      automation={automation}
                      collections={collections}
                      tvs={tvs}
                      walls={walls}
                      problem={describeProblem(automation)}
                      isRunning={runningIds.includes(automation.id)}
                      onEdit={() => setEdited({ automation, openedAt: Date.now() })}
                      onRun={() => void runNow(automation)}
                      onToggle={() => void toggle(automation)}
                      onDelete={() => void remove(automation)}
                    />
                  </li>
                ))}
              </ul>
            </section>
          ))}
        </>
      )}
      <AutomationWizard
        openedAt={edited?.openedAt ?? null}
        automation={edited?.automation ?? null}
        context={stepContext}
        selectedTVs={tvs}
        onSave={save}
        onClose={() => setEdited(null)}
      />
    </Screen>
  )
}

function sectionsOf(automations: Automation[]): [title: string, records: Automation[]][] {
  const sectionOf = (automation: Automation) =>
    !automation.enabled || hasOneTimeRunStarted(automation)
      ? 'Inactive'
      : automationRunType(automation) === 'manual'
        ? 'Manual'
        : 'Scheduled'
  return ['Manual', 'Scheduled', 'Inactive']
    .map((title): [string, Automation[]] => [title, automations.filter((one) => sectionOf(one) === title)])
    .filter(([, records]) => records.length > 0)
}
