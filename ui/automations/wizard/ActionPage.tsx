import { Plus, X } from 'lucide-react'
import type { Wall } from '../../../shared/bridge/settings'
import type { Scene } from '../../../shared/bridge/scenesAndWalls'
import type { UserCollection } from '../../collections/userCollection'
import { Button } from '../../parts/Button'
import { classes } from '../../parts/classes'
import { IconButton } from '../../parts/IconButton'
import { tooltip } from '../../parts/Tooltip'
import { useOneClick } from '../../parts/useOneClick'
import type { WindowTv } from '../../window/savedTvs'
import { allSteps, maxAutomationSteps, type AutomationFormState } from '../form/formState'
import { scheduleActionIcon } from '../scheduleActionIcon'
import { actionTitle, automationActionCards } from './actionCards'
import { activeView, addStep, removeStep, type Editing } from './editing'
import { SpreadChoice } from './SpreadChoice'
import { StepSettings } from './StepSettings'
import styles from './ActionPage.module.css'

export interface ActionPageProps {
  editing: Editing
  isNew: boolean
  tvs: readonly WindowTv[]
  walls: readonly Wall[]
  /** Null until they are known. */
  scenes: readonly Scene[] | null
  collections: readonly UserCollection[]
  onEditing(next: Editing): void
  change(changes: Partial<AutomationFormState>): void
}

/** What the automation does: one step, or several in order. */
export function ActionPage(props: ActionPageProps) {
  const { editing, isNew, tvs, change } = props
  const { activeStep, recordSteps } = editing
  const view = activeView(editing)
  const cards = automationActionCards.filter(
    ({ type }) => type !== 'show-scene' || tvs.length > 1 || view.actionType === 'show-scene',
  )
  return (
    <>
      <Steps {...props} />
      {(isNew || activeStep >= recordSteps) && (
        <section>
          <h3 className={styles.label}>Action</h3>
          <div role="group" aria-label="Action" className={styles.actions}>
            {cards.map(({ type, title, tooltip: text }) => {
              const Icon = scheduleActionIcon(type)
              const isChosen = type === view.actionType
              return (
                <button
                  key={type}
                  type="button"
                  aria-pressed={isChosen}
                  className={classes(styles.action, isChosen && styles.chosen)}
                  onClick={() => change({ actionType: type })}
                  {...tooltip(text)}
                >
                  <Icon aria-hidden />
                  {title}
                </button>
              )
            })}
          </div>
        </section>
      )}
      <StepSettings {...props} view={view} />
      <SpreadChoice step={view} target={view.multiTarget} onChoose={(spread) => change({ spread })} />
    </>
  )
}

function Steps({ editing, onEditing }: ActionPageProps) {
  const steps = allSteps(editing.form)
  useOneClick(steps.length)
  return (
    <section>
      <h3 className={styles.label}>Steps</h3>
      <ol className={styles.steps}>
        {steps.map(({ actionType }, index) => {
          const Icon = scheduleActionIcon(actionType)
          const isActive = index === editing.activeStep
          return (
            <li key={index} className={classes(styles.step, isActive && styles.chosen)}>
              <button
                type="button"
                aria-current={isActive ? 'step' : undefined}
                onClick={() => onEditing({ ...editing, activeStep: index })}
              >
                <span className={styles.number}>{index + 1}</span>
                <Icon aria-hidden />
                {actionTitle(actionType)}
              </button>
              {steps.length > 1 && (
                <IconButton
                  small
                  label={`Remove step ${index + 1}`}
                  icon={<X />}
                  onClick={() => onEditing(removeStep(editing, index))}
                />
              )}
            </li>
          )
        })}
        {steps.length < maxAutomationSteps && (
          <li>
            <Button variant="quiet" icon={<Plus />} onClick={() => onEditing(addStep(editing))}>
              Add Step
            </Button>
          </li>
        )}
      </ol>
    </section>
  )
}
