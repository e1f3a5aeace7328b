import type { ComponentProps, CSSProperties, ReactNode } from 'react'
import { MonitorOff } from 'lucide-react'
import type { WallPanel } from '../../../shared/bridge/settings'
import { panelRect } from '../../../shared/walls/wallGeometry'
import { joinClassNames } from '../../parts/joinClassNames'
import { nameTooltipAttributes } from '../../parts/TooltipLayer'
import type { TvLiveState } from '../../tv/connection/useTvLiveStates'
import { wallTvLabel, type WindowTv } from '../../window/savedTvs'
import { TvLabel } from '../../tv/TvLabel'
import { connectionToneAndLabel } from '../../tv/connection/connectionToneAndLabel'
import type { LabelSide } from './wallView'
import styles from './WallCanvas.module.css'

interface WallTvProps extends ComponentProps<'button'> {
  panel: WallPanel
  /** Undefined if the TV isn't saved any more. */
  tv: WindowTv | undefined
  live: TvLiveState | undefined
  gapCm: number
  isSelected?: boolean
  /** True while the user is working on another TV. */
  isFaded?: boolean
  /** The art that is drawn instead of the TV's current piece. */
  preview?: ReactNode
  badge?: ReactNode
  /** Where the TV's name is drawn. With "none", it is only shown while the pointer or the focus is on the TV. */
  labelSide: LabelSide
  withoutLabel?: boolean
  withSize?: boolean
  /** The tooltip that tells what the user can do with the TV. */
  hint?: string
  /** Elements with buttons of their own. They are placed outside the TV's button, which can't contain other buttons. */
  children?: ReactNode
}

/** A TV on the wall, with its frame, its picture and its name. */
export function WallTv({
  panel,
  tv,
  live,
  gapCm,
  isSelected,
  isFaded,
  preview,
  badge,
  labelSide,
  withoutLabel,
  withSize,
  hint,
  children,
  ...frame
}: WallTvProps) {
  const name = wallTvLabel(tv)
  const isConnected = live?.state === 'authorized'
  return (
    <div
      className={joinClassNames(styles.tv, !tv && styles.missing, isSelected && styles.selected)}
      data-wall-tv=""
      data-faded={isFaded || undefined}
      style={cssVariablesOf(panel, gapCm)}
    >
      <div {...nameTooltipAttributes(name, hint)}>
        <button type="button" aria-label={name} {...frame} className={styles.frame}>
          <span className={styles.screen}>
            {preview ??
              (isConnected && live.thumbnail && <img src={live.thumbnail} alt="" className={styles.art} />)}
          </span>
          {badge ??
            (isConnected && live.artMode === 'off' && (
              <span className={styles.badge}>
                <MonitorOff aria-hidden /> <span>Art mode off</span>
              </span>
            ))}
        </button>
        {!withoutLabel && (
          <div className={styles.label} data-side={labelSide}>
            <TvLabel
              name={name}
              orientation={panel.orientation}
              live={live}
              notes={[
                connectionToneAndLabel(Boolean(tv), live?.state).label,
                withSize ? `${panel.sizeInches}″` : undefined,
              ]}
            />
          </div>
        )}
      </div>
      {children}
    </div>
  )
}

function cssVariablesOf(panel: WallPanel, gapCm: number): CSSProperties {
  const { x, y, width, height } = panelRect(panel)
  return { '--x': x, '--y': y, '--w': width, '--h': height, '--gap': gapCm } as CSSProperties
}
