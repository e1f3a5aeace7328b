import { useMemo, useState } from 'react'
import { CalendarClock, Plus } from 'lucide-react'
import toast from 'react-hot-toast'
import { hasOneTimeRunStarted } from '../../shared/automationTiming'
import type { Automation } from '../../shared/bridge/automations'
import { clearsTv, clearTvDialogOptions } from '../../shared/clearingAutomations'
import { tvKeyOf } from '../../shared/tvKeys'
import { tvNameOf } from '../../shared/tvName'
import { hostBridge } from '../bridge'
import { filterPickableCollections } from '../collections/pickableCollections'
import { useUserCollections } from '../collections/useUserCollections'
import { collectionsById } from '../collections/userCollection'
import { Button } from '../parts/Button'
import { EmptyState } from '../parts/EmptyState'
import { Screen } from '../parts/Screen'
import { Spinner } from '../parts/Spinner'
import { useScenes } from '../scenes/useScenes'
import { useStoreState } from '../appStore'
import { toUserMessage } from '../window/toUserMessage'
import { useStateKeptInHistory } from '../window/useStateKeptInHistory'
import { AutomationCard } from './AutomationCard'
import { useDescribeProblem } from './automationProblems'
import { describeAutomationAction } from './automationSummaries'
import { automationRunType } from './automationRunType'
import type { AutomationFormState } from './form/formState'
import { saveAutomation } from './saveAutomation'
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
  const [runningIds, setRunningIds] = useState<readonly string[]>([])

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
  const runNow = async (automation: Automation) => {
    const { id, name } = automation
    const does = describeAutomationAction(automation, collections, tvs)
    const question = clearTvDialogOptions(name, does[0]!.toLowerCase() + does.slice(1))
    if (clearsTv(automation) && !(await hostBridge.dialog.confirm(question))) return
    const failure = 'Failed to run automation'
    // Messages with the same id replace each other. So the message about a failure replaces "Automation run started".
    const note = toast.success('Automation run started', { id: `run ${id}` })
    setRunningIds((ids) => [...ids, id])
    try {
      const result = await hostBridge.scheduler.runNow(id)
      if (result && 'skipped' in result && result.reason === 'already-running') {
        toast('This automation is already running', { id: note })
      }
    } catch (error) {
      console.error(`${failure}:`, error)
      toast.error(toUserMessage(error, failure), { id: note })
    }
    setRunningIds((ids) => ids.filter((one) => one !== id))
    await reload()
  }
  const toggle = async ({ id, enabled }: Automation) => {
    const done = enabled ? 'Automation paused' : 'Automation enabled'
    const change = () => hostBridge.scheduler.update(id, { enabled: !enabled })
    if (await attempt(change, done, 'Failed to update automation')) await reload()
  }
  const remove = async ({ id, name }: Automation) => {
    const isConfirmed = await hostBridge.dialog.confirm({
      type: 'question',
      title: 'Delete automation?',
      message: `Delete "${name}"?`,
      detail: 'This removes the automation and stops future runs.',
      buttons: ['Cancel', 'Delete'],
      defaultId: 1,
      cancelId: 0,
    })
    if (!isConfirmed) return
    const change = () => hostBridge.scheduler.delete(id)
    if (await attempt(change, 'Automation deleted', 'Failed to delete automation')) await reload()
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

async function attempt(work: () => Promise<unknown>, done: string, failure: string): Promise<boolean> {
  try {
    await work()
    toast.success(done)
    return true
  } catch (error) {
    console.error(`${failure}:`, error)
    toast.error(toUserMessage(error, failure))
    return false
  }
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
