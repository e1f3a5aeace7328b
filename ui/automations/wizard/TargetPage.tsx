import { Circle, CircleCheck, LayoutGrid, Tv } from 'lucide-react'
import { showsOnlyScenes } from '../../../shared/automations/automationActions'
import type { ArtworkSpread } from '../../../shared/bridge/automations'
import type { Wall } from '../../../shared/bridge/settings'
import { ChoiceButton } from '../../parts/ChoiceButton'
import { joinClassNames } from '../../parts/joinClassNames'
import { SingleTvIcon } from '../../parts/WallIcon'
import type { WindowTv } from '../../window/savedTvs'
import type { AutomationFormState } from '../form/formState'
import { needSingleTv, singleTvOnlyText } from '../form/stepFormState'
import { SpreadChoice } from './SpreadChoice'
import styles from './TargetPage.module.css'
import { tvKeyOf } from '../../../shared/tvKeys'
import { tvNameOf } from '../../../shared/tvName'

interface TargetPageProps {
  form: AutomationFormState
  tvs: readonly WindowTv[]
  walls: readonly Wall[]
  change(changes: Partial<AutomationFormState>): void
  /** Called when the user chooses how a step's pictures are distributed over several TVs. */
  onSpread(step: number, spread: ArtworkSpread): void
}

type TargetMark = 'current' | 'covered' | null

/** The wizard's page on which the user chooses where the automation runs: on one TV, a wall or all TVs. */
export function TargetPage(props: TargetPageProps) {
  const { form, tvs, onSpread } = props
  const { steps, multiTarget, targetType, targetDeviceKey, targetTvName } = form
  const isGone =
    !multiTarget &&
    targetType === 'specific-tv' &&
    targetDeviceKey !== '' &&
    !tvs.some((tv) => tvKeyOf(tv) === targetDeviceKey)
  return (
    <>
      {showsOnlyScenes(steps) ? (
        <p className={styles.note}>A scene goes to its own TVs, so there is nothing to choose here.</p>
      ) : tvs.length === 0 ? (
        <p className={styles.note}>
          No TVs available. Add a Samsung Frame TV in Settings, then come back here.
        </p>
      ) : (
        <AutomationTargetList {...props} />
      )}
      {tvs.length > 1 && needSingleTv(steps) && <p className={styles.note}>{singleTvOnlyText}</p>}
      {steps.map((step, index) => (
        <SpreadChoice
          key={index}
          label={steps.length > 1 ? `Step ${index + 1} on several TVs` : undefined}
          step={step}
          target={form.multiTarget}
          onChoose={(spread) => onSpread(index, spread)}
        />
      ))}
      {isGone && (
        <p className={styles.note}>
          The previously selected TV{targetTvName && ` (${targetTvName})`} is no longer available. Choose
          another TV to continue.
        </p>
      )}
    </>
  )
}

function AutomationTargetList({ form, tvs, walls, change }: TargetPageProps) {
  const { steps, multiTarget, targetType, targetDeviceKey } = form
  const isSingleOnly = needSingleTv(steps)
  const onWalls = new Set(walls.flatMap(({ panels }) => panels.map(({ tvKey }) => tvKey as string)))

  const row = (tv: WindowTv, isCovered = false) => {
    const tvKey = tvKeyOf(tv)
    const isCurrent = !multiTarget && targetType === 'specific-tv' && tvKey === targetDeviceKey
    const name = tvNameOf(tv)
    return (
      <TargetRow
        key={tvKey ?? name}
        icon={<SingleTvIcon orientation={tv.orientation} />}
        name={name}
        mark={isCurrent ? 'current' : isCovered ? 'covered' : null}
        disabled={!tvKey}
        onClick={() =>
          change({
            multiTarget: null,
            targetType: 'specific-tv',
            targetDeviceKey: tvKey ?? '',
            targetTvName: name,
          })
        }
      />
    )
  }

  return (
    <ul className={styles.list}>
      {tvs.filter((tv) => !onWalls.has(tvKeyOf(tv) ?? '')).map((tv) => row(tv))}
      {walls.map(({ id, name, panels }) => {
        const isTarget = multiTarget?.kind === 'wall' && multiTarget.wallId === id
        const hanging = panels.flatMap(({ tvKey }) => tvs.find((tv) => tvKeyOf(tv) === tvKey) ?? [])
        return (
          <li key={id}>
            <ul className={styles.list}>
              <TargetRow
                icon={<LayoutGrid />}
                name={name}
                mark={isTarget ? 'current' : null}
                disabled={isSingleOnly}
                onClick={() => change({ multiTarget: { kind: 'wall', wallId: id, wallName: name || null } })}
              />
              <li>
                <ul className={joinClassNames(styles.list, styles.ofWall)}>
                  {hanging.map((tv) => row(tv, isTarget))}
                </ul>
              </li>
            </ul>
          </li>
        )
      })}
      {tvs.length > 1 && (
        <TargetRow
          icon={<Tv />}
          name="All TVs"
          mark={multiTarget?.kind === 'all' ? 'current' : null}
          disabled={isSingleOnly}
          onClick={() => change({ multiTarget: { kind: 'all' } })}
        />
      )}
    </ul>
  )
}

interface TargetRowProps {
  icon: React.ReactNode
  name: string
  mark: TargetMark
  disabled?: boolean
  onClick(): void
}

function TargetRow({ icon, name, mark, disabled, onClick }: TargetRowProps) {
  const Mark = mark ? CircleCheck : Circle
  return (
    <li className={joinClassNames(styles.row, mark && styles[mark])}>
      <ChoiceButton
        icon={icon}
        name={name}
        disabled={disabled}
        aria-pressed={mark === 'current'}
        onClick={onClick}
      />
      <Mark className={styles.check} aria-hidden />
    </li>
  )
}
