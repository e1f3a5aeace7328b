import { useEffect, useMemo, useRef, useState, type FormEvent, type RefObject } from 'react'
import { ChevronRight } from 'lucide-react'
import { SEQUENCE_ACTION } from '../../../shared/automations/automationActions'
import type { Automation } from '../../../shared/bridge/automations'
import { Button } from '../../parts/Button'
import { joinClassNames } from '../../parts/joinClassNames'
import { ConfirmModal } from '../../parts/ConfirmModal'
import { Dialog } from '../../parts/Dialog'
import { TextField } from '../../parts/TextField'
import { useIgnoreDoubleClickAfterChange } from '../../parts/hooks/useIgnoreDoubleClickAfterChange'
import type { WindowTv } from '../../window/savedTvs'
import { useStoreState } from '../../appStore'
import { useStateKeptInHistory } from '../../window/history/useStateKeptInHistory'
import { actionLook } from '../actionLook'
import { createAutomationFormState, type AutomationFormState } from '../form/formState'
import { formFromAutomation } from '../form/formConversion'
import type { StepContext } from '../stepTypes'
import { ActionPage } from './ActionPage'
import { TargetPage } from './TargetPage'
import { changeForm, changeStep, type WizardState } from './wizardEditing'
import { whyActionIsIncomplete, whyTargetIsIncomplete, whyTimeIsIncomplete } from './missingChoices'
import { nameOfTargetTv } from './nameOfTargetTv'
import { ReviewSentence } from './ReviewSentence'
import { SchedulePage } from './SchedulePage'
import styles from './AutomationWizard.module.css'
import { tvKeyOf } from '../../../shared/tvKeys'
import { tvNameOf } from '../../../shared/tvName'

interface AutomationWizardProps {
  /**
   * The time at which the user opened the wizard, or null while it is closed. Each new time makes the wizard begin with
   * a new form.
   */
  openedAt: number | null
  /** The automation to edit. Null for a new one. */
  automation: Automation | null
  context: StepContext
  selectedTVs: readonly WindowTv[]
  /** Resolves when the automation is stored, or when a message has said why that failed. */
  onSave(form: AutomationFormState): Promise<unknown>
  onClose(): void
}

const automationWizardSteps = ['Action', 'Choose TV', 'Schedule'] as const
const lastPage = automationWizardSteps.length - 1

/** The wizard that creates or changes an automation. Its pages ask what the automation does, where and when. */
export function AutomationWizard(props: AutomationWizardProps) {
  const { openedAt, automation, onClose } = props
  const hasInput = useRef(false)
  // The `openedAt` of the wizard that the user wants to close although it has unsaved input.
  const [discarded, setDiscarded] = useState<number | null>(null)
  const close = () => (hasInput.current ? setDiscarded(openedAt) : onClose())
  return (
    <>
      <Dialog
        isOpen={openedAt !== null}
        size="large"
        title={automation ? 'Edit Automation' : 'New Automation'}
        onClose={close}
        onBackdropClick={() => hasInput.current || onClose()}
      >
        <Wizard key={openedAt} {...props} hasInput={hasInput} onClose={close} />
      </Dialog>
      <ConfirmModal
        isOpen={openedAt !== null && discarded === openedAt}
        title={automation ? 'Discard your changes?' : 'Discard this automation?'}
        message="What you entered will be lost."
        confirmLabel="Discard"
        confirmVariant="danger"
        onConfirm={() => {
          setDiscarded(null)
          onClose()
        }}
        onCancel={() => setDiscarded(null)}
      />
    </>
  )
}

interface WizardProps extends AutomationWizardProps {
  /** The wizard stores here whether closing it would throw away something that the user has entered. */
  hasInput: RefObject<boolean>
}

function Wizard(props: WizardProps) {
  const { openedAt, automation, context, selectedTVs, hasInput, onSave, onClose } = props
  const { collections, isIncomplete, scenes = null, primaryTvName = null } = context
  const walls = useStoreState((state) => state.walls.items)
  const [editing, setEditing] = useStateKeptInHistory(`automation ${openedAt}`, () =>
    initialWizardState(automation, selectedTVs),
  )
  const [page, showPage] = useStateKeptInHistory(`page ${openedAt}`, () => 0)
  const [isSaving, setSaving] = useState(false)
  const [isNameMissing, setNameMissing] = useState(false)
  const nameField = useRef<HTMLInputElement>(null)
  const body = useRef<HTMLDivElement>(null)
  /** Opens a page of the wizard, and focuses it so that the Tab key leads to the page's first control. */
  const setPage = (next: number) => {
    showPage(next)
    body.current?.scrollTo(0, 0)
    body.current?.focus()
  }
  useIgnoreDoubleClickAfterChange(page)

  useEffect(() => {
    hasInput.current = editing.isChanged && !isSaving
    return () => void (hasInput.current = false)
  }, [hasInput, editing.isChanged, isSaving])

  const { form, activeStep } = editing
  const { steps } = form
  const change = (changes: Partial<AutomationFormState>) => setEditing((now) => changeForm(now, changes))
  const inAction = useMemo(
    () => whyActionIsIncomplete(steps, activeStep, collections, { isIncomplete, scenes }),
    [steps, activeStep, collections, isIncomplete, scenes],
  )
  const missing = [inAction, whyTargetIsIncomplete(form, walls, selectedTVs), whyTimeIsIncomplete(form)][page]

  const submit = async (event: FormEvent) => {
    event.preventDefault()
    if (isSaving) return
    if (!form.name.trim()) {
      setNameMissing(true)
      nameField.current?.focus()
      return
    }
    if (missing) return
    if (page < lastPage) return setPage(page + 1)
    setSaving(true)
    await onSave(form).finally(() => setSaving(false))
  }

  const Icon = actionLook(steps.length > 1 ? { type: SEQUENCE_ACTION } : steps[0]).icon
  return (
    <form className={styles.wizard} onSubmit={(event) => void submit(event)}>
      <TextField
        ref={nameField}
        label="Name"
        hideLabel
        autoFocus
        icon={<Icon aria-hidden />}
        placeholder="Enter a title..."
        value={form.name}
        error={isNameMissing && !form.name.trim() ? 'Give the automation a name' : null}
        onChange={(name) => {
          change({ name })
          if (name.trim()) setNameMissing(false)
        }}
      />
      <PageProgress page={page} onChoose={automation ? setPage : null} />
      <div ref={body} tabIndex={-1} className={styles.page}>
        {page === 0 && (
          <ActionPage
            editing={editing}
            isNew={!automation}
            tvs={selectedTVs}
            scenes={scenes}
            collections={collections}
            tvName={nameOfTargetTv(form, selectedTVs, primaryTvName)}
            onEditing={setEditing}
          />
        )}
        {page === 1 && (
          <TargetPage
            form={form}
            tvs={selectedTVs}
            walls={walls}
            change={change}
            onSpread={(step, spread) =>
              setEditing((now) => changeStep(now, step, (old) => ({ ...old, spread })))
            }
          />
        )}
        {page === lastPage && <SchedulePage form={form} change={change} />}
      </div>
      {page === lastPage && (
        <ReviewSentence
          form={form}
          stored={automation}
          collections={collections}
          primaryTvName={primaryTvName}
          walls={walls}
          tvs={selectedTVs}
        />
      )}
      <footer className={styles.actions}>
        {/* The Enter key presses the first submit button of a form, but does nothing if this button is disabled. The
            visible submit button can be disabled, so this hidden button comes first. The user is then asked for a
            missing name. */}
        <button type="submit" hidden />
        <span role="status" className={styles.missing}>
          {missing}
        </span>
        <Button onClick={page === 0 ? onClose : () => setPage(page - 1)}>
          {page === 0 ? 'Cancel' : 'Back'}
        </Button>
        <Button type="submit" variant="primary" busy={isSaving} disabled={Boolean(missing)}>
          {page < lastPage
            ? 'Next Step'
            : isSaving
              ? 'Saving...'
              : automation
                ? 'Save Automation'
                : 'Create Automation'}
        </Button>
      </footer>
    </form>
  )
}

/** The wizard's state when it opens. For a new automation, the TV is already chosen if only one TV is saved. */
function initialWizardState(automation: Automation | null, tvs: readonly WindowTv[]): WizardState {
  if (automation) {
    const form = formFromAutomation(automation)
    return { form, activeStep: 0, storedStepCount: form.steps.length, isChanged: false }
  }
  const [tv, ...others] = tvs
  const tvKey = others.length === 0 ? tvKeyOf(tv) : null
  const target = tv &&
    tvKey && { targetType: 'specific-tv' as const, targetDeviceKey: tvKey, targetTvName: tvNameOf(tv) }
  return {
    form: { ...createAutomationFormState(), ...target },
    activeStep: 0,
    storedStepCount: 0,
    isChanged: false,
  }
}

function PageProgress({ page, onChoose }: { page: number; onChoose: ((page: number) => void) | null }) {
  return (
    <ol className={styles.progress}>
      {automationWizardSteps.map((title, index) => {
        const state = index === page ? styles.current : index < page && styles.done
        const content = (
          <>
            <span className={styles.number}>{index + 1}</span> {title}
          </>
        )
        return (
          <li
            key={title}
            className={joinClassNames(styles.stage, state)}
            aria-current={index === page ? 'step' : undefined}
          >
            {onChoose ? (
              <button type="button" onClick={() => onChoose(index)}>
                {content}
              </button>
            ) : (
              <span>{content}</span>
            )}
            {index < lastPage && <ChevronRight aria-hidden />}
          </li>
        )
      })}
    </ol>
  )
}
