import { Plus, X } from 'lucide-react'
import type { AutomationStep } from '../../../shared/bridge/automations'
import { Button } from '../../parts/Button'
import { joinClassNames } from '../../parts/joinClassNames'
import { IconButton } from '../../parts/IconButton'
import { tooltipAttributes } from '../../parts/TooltipLayer'
import { useIgnoreDoubleClickAfterChange } from '../../parts/hooks/useIgnoreDoubleClickAfterChange'
import { actionLook } from '../actionLook'
import { maxAutomationSteps } from '../form/formState'
import { settingsOf, singleTvOnlyText, withSettings } from '../form/stepFormState'
import { findStepTypeEntry, stepTypes, type StepFormProps } from '../stepTypes'
import { addStep, changeStep, removeStep, type WizardState } from './wizardEditing'
import { SpreadChoice } from './SpreadChoice'
import styles from './ActionPage.module.css'

interface ActionPageProps extends Omit<StepFormProps<unknown>, 'settings' | 'change'> {
  editing: WizardState
  isNew: boolean
  onEditing(change: (now: WizardState) => WizardState): void
}

/** The wizard's page on which the user chooses the steps of the automation. */
export function ActionPage({ editing, isNew, onEditing, ...ofForm }: ActionPageProps) {
  const { form, activeStep, storedStepCount } = editing
  const step = form.steps[activeStep]!
  const Form = findStepTypeEntry(step)?.Form
  const change = (changed: (now: typeof step) => typeof step) =>
    onEditing((now) => changeStep(now, activeStep, changed))
  return (
    <>
      <StepList editing={editing} onEditing={onEditing} />
      {(isNew || activeStep >= storedStepCount) && (
        <section>
          <h3 className={styles.label}>Action</h3>
          <div role="group" aria-label="Action" className={styles.actions}>
            {Object.entries(stepTypes).map(([type, { icon: Icon, card, needsSingleTv }]) => {
              const isChosen = type === step.type
              const isBlocked = needsSingleTv === true && form.multiTarget !== null && !isChosen
              if (card.needsSeveralTvs && ofForm.tvs.length < 2 && !isChosen) return null
              return (
                <button
                  key={type}
                  type="button"
                  aria-pressed={isChosen}
                  disabled={isBlocked}
                  className={joinClassNames(styles.action, isChosen && styles.chosen)}
                  onClick={() => change((now) => ({ ...now, type: type as AutomationStep['type'] }))}
                  {...tooltipAttributes(isBlocked ? singleTvOnlyText : card.tooltip)}
                >
                  <Icon aria-hidden />
                  {card.title}
                </button>
              )
            })}
          </div>
        </section>
      )}
      {Form && (
        <Form
          {...ofForm}
          settings={settingsOf(step)}
          change={(changes) => change((now) => withSettings(now, changes))}
        />
      )}
      <SpreadChoice
        step={step}
        target={form.multiTarget}
        onChoose={(spread) => change((now) => ({ ...now, spread }))}
      />
    </>
  )
}

function StepList({ editing, onEditing }: Pick<ActionPageProps, 'editing' | 'onEditing'>) {
  const { steps } = editing.form
  useIgnoreDoubleClickAfterChange(steps.length)
  return (
    <section>
      <h3 className={styles.label}>Steps</h3>
      <ol className={styles.steps}>
        {steps.map((step, index) => {
          const Icon = actionLook(step).icon
          const isActive = index === editing.activeStep
          return (
            <li key={index} className={joinClassNames(styles.step, isActive && styles.chosen)}>
              <button
                type="button"
                aria-current={isActive ? 'step' : undefined}
                onClick={() => onEditing((now) => ({ ...now, activeStep: index }))}
              >
                <span className={styles.number}>{index + 1}</span>
                <Icon aria-hidden />
                {findStepTypeEntry(step)?.card.title ?? 'Step'}
              </button>
              {steps.length > 1 && (
                <IconButton
                  small
                  label={`Remove step ${index + 1}`}
                  icon={<X />}
                  onClick={() => onEditing((now) => removeStep(now, index))}
                />
              )}
            </li>
          )
        })}
        {steps.length < maxAutomationSteps && (
          <li>
            <Button variant="quiet" icon={<Plus />} onClick={() => onEditing(addStep)}>
              Add Step
            </Button>
          </li>
        )}
      </ol>
    </section>
  )
}
