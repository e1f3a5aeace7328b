import { useMemo, useRef, useState, type CSSProperties } from 'react'
import { Ellipsis } from 'lucide-react'
import { stepsOf } from '../../shared/automations/automationActions'
import type { Automation } from '../../shared/bridge/automations'
import type { Wall } from '../../shared/bridge/settings'
import type { CollectionsById } from '../collections/userCollection'
import { joinClassNames } from '../parts/joinClassNames'
import { IconButton } from '../parts/IconButton'
import { Menu } from '../parts/Menu'
import { Picture } from '../parts/Picture'
import { Spinner } from '../parts/Spinner'
import { thumbnailSrc } from '../window/imageUrls'
import type { WindowTv } from '../window/savedTvs'
import { actionLook } from './actionLook'
import {
  describeAutomationAction,
  describeAutomationTarget,
  describeLastRun,
  describeTiming,
} from './automationSummaries'
import type { AutomationProblem } from './automationProblems'
import { automationRunType } from './automationRunType'
import { findStepTypeEntry } from './stepTypes'
import { systemWords } from '../../shared/systemWords'
import styles from './AutomationCard.module.css'

interface AutomationCardProps {
  automation: Automation
  collections: CollectionsById
  tvs: readonly WindowTv[]
  walls: readonly Wall[]
  problem: AutomationProblem | null
  isRunning: boolean
  onEdit(): void
  onRun(): void
  onToggle(): void
  onDelete(): void
}

export function AutomationCard(props: AutomationCardProps) {
  const { automation, collections, tvs, walls, problem, isRunning, onEdit, onRun, onToggle, onDelete } = props
  const { name, enabled, action, storageScope } = automation
  const [isMenuOpen, setMenuOpen] = useState(false)
  const menuButton = useRef<HTMLButtonElement>(null)
  const { icon: Icon, pill } = actionLook(action)
  const picture = useMemo(() => {
    const shown = stepsOf(action).flatMap(
      (step) => findStepTypeEntry(step)?.picture?.(step.params, collections) ?? [],
    )[0]
    return shown && thumbnailSrc(shown)
  }, [action, collections])
  const lastRun = describeLastRun(automation)
  return (
    <article
      className={joinClassNames(styles.card, !enabled && styles.inactive)}
      style={{ '--tint': pill.color } as CSSProperties}
    >
      <header className={styles.header}>
        <div className={styles.pills}>
          <span className={styles.pill}>
            <Icon aria-hidden /> {pill.label}
          </span>
          {storageScope === 'local' && <span className={styles.pill}>This {systemWords.computer}</span>}
        </div>
        <IconButton
          ref={menuButton}
          small
          label="Automation actions"
          icon={<Ellipsis />}
          className={styles.menuButton}
          aria-haspopup="menu"
          aria-expanded={isMenuOpen}
          onClick={() => setMenuOpen(!isMenuOpen)}
        />
      </header>
      <h3 className={styles.name}>
        <button type="button" onClick={onEdit}>
          {name}
        </button>
      </h3>
      {isRunning ? (
        <p role="status" className={styles.running}>
          <Spinner /> Running...
        </p>
      ) : (
        <p>{describeTiming(automation)}</p>
      )}
      <p>{describeAutomationAction(automation, collections, tvs)}</p>
      <p>{describeAutomationTarget(automation, tvs, walls)}</p>
      {picture && <Picture src={picture} alt="" aspect={16 / 9} className={styles.picture} />}
      {lastRun && !isRunning && <p className={styles.lastRun}>{lastRun}</p>}
      {problem && !isRunning && (
        <p className={problem.isFailure ? styles.failed : styles.shortfall}>{problem.text}</p>
      )}
      <Menu
        isOpen={isMenuOpen}
        anchor={menuButton}
        label="Automation actions"
        onClose={() => setMenuOpen(false)}
        items={[
          { key: 'edit', label: 'Edit', onClick: onEdit },
          { key: 'run', label: isRunning ? 'Running...' : 'Run Now', disabled: isRunning, onClick: onRun },
          {
            key: 'toggle',
            label: enabled ? 'Pause' : 'Enable',
            hidden: enabled && automationRunType(automation) === 'manual',
            onClick: onToggle,
          },
          { key: 'delete', label: 'Delete', danger: true, separatorBefore: true, onClick: onDelete },
        ]}
      />
    </article>
  )
}
