import { useState } from 'react'
import type { Orientation } from '../../../shared/bridge/pictures'
import type { BezelColor, Wall, WallPanel } from '../../../shared/bridge/settings'
import { resizePanel } from '../../../shared/walls/resizePanel'
import {
  arrangePanels,
  BEZEL_COLORS,
  DEFAULT_BEZEL,
  FRAME_SIZES_INCHES,
  guessSizeInches,
  MIN_GAP_CM,
  panelsInReadingOrder,
  wallBounds,
  type WallLayout,
} from '../../../shared/walls/wallGeometry'
import { Button } from '../../parts/Button'
import { joinClassNames } from '../../parts/joinClassNames'
import { InfoMark } from '../../parts/InfoMark'
import { Segments } from '../../parts/Segments'
import { Select } from '../../parts/Select'
import { Slider } from '../../parts/Slider'
import { Switch } from '../../parts/Switch'
import { TextField } from '../../parts/TextField'
import { tooltipAttributes } from '../../parts/TooltipLayer'
import { tvsByKey, wallTvLabel, type WindowTv } from '../../window/savedTvs'
import { useStoreActions, useStoreState } from '../../appStore'
import { reportedOrientationOf, withOrientationOverride } from '../../tv/tvOrientation'
import { SingleTvIcon } from '../../parts/WallIcon'
import { LayoutIcon } from './LayoutIcon'
import type { EditableWall } from './useEditableWall'
import inspector from '../../parts/Inspector.module.css'
import styles from './WallInspector.module.css'
import { tvKeyOf, type TvKey } from '../../../shared/tvKeys'

const WIDEST_GAP_CM = 100
const SLIDER_END_CM = 40

interface WallInspectorProps {
  wall: Wall
  edits: EditableWall
  selected: TvKey | null
  onSelect(tvKey: TvKey | null): void
}

/** The panel with the settings of a wall: its TVs, their arrangement, the gap and the bezels. */
export function WallInspector({ wall, edits, selected, onSelect }: WallInspectorProps) {
  const { change } = edits
  const panel = wall.panels.find(({ tvKey }) => tvKey === selected)
  return (
    <aside className={joinClassNames(inspector.inspector, styles.inspector)} aria-label="Wall settings">
      <TvList wall={wall} change={change} selected={selected} onSelect={onSelect} />
      <section>
        <h2>Layout Presets</h2>
        <div className={styles.presets}>
          {layouts.map(({ layout, label }) => (
            <button
              key={layout}
              type="button"
              disabled={wall.panels.length < 2}
              onClick={() =>
                change((wall) => ({
                  ...wall,
                  panels: arrangePanels(panelsInReadingOrder(wall.panels), layout, wall.gapCm),
                }))
              }
            >
              <LayoutIcon layout={layout} />
              {label}
            </button>
          ))}
        </div>
      </section>
      <Gap gapCm={wall.gapCm} edits={edits} />
      {panel && <PanelSettings panel={panel} change={change} />}
      <section>
        <h2>Bezel</h2>
        <div className={styles.bezels}>
          {(Object.keys(BEZEL_COLORS) as BezelColor[]).map((bezel) => (
            <button
              key={bezel}
              type="button"
              aria-label={`${bezel} bezel`}
              aria-pressed={bezel === (wall.bezel || DEFAULT_BEZEL)}
              style={{ background: BEZEL_COLORS[bezel] }}
              onClick={() => change((wall) => ({ ...wall, bezel }))}
              {...tooltipAttributes(`${bezel.charAt(0).toUpperCase()}${bezel.slice(1)} bezel`)}
            />
          ))}
        </div>
      </section>
    </aside>
  )
}

const layouts: { layout: WallLayout; label: string }[] = [
  { layout: 'row', label: 'Row' },
  { layout: 'column', label: 'Column' },
  { layout: 'grid', label: 'Grid' },
]

type Change = EditableWall['change']

interface TvListProps extends Omit<WallInspectorProps, 'edits'> {
  change: Change
}

function TvList({ wall, change, selected, onSelect }: TvListProps) {
  const tvs = useStoreState((state) => state.tvManagement.selectedTVs)
  const walls = useStoreState((state) => state.walls.items)
  const saved = tvsByKey(tvs)
  const takeOff = (tvKey: TvKey) => {
    change((wall) => ({ ...wall, panels: wall.panels.filter((panel) => panel.tvKey !== tvKey) }))
    if (selected === tvKey) onSelect(null)
  }
  const hang = (tv: WindowTv, tvKey: TvKey) => {
    change((wall) => ({ ...wall, panels: [...wall.panels, newPanel(wall, tv, tvKey)] }))
    onSelect(tvKey)
  }

  return (
    <section>
      <h2>TVs on this wall</h2>
      {tvs.length === 0 && <p className={styles.quiet}>Add TVs first.</p>}
      {tvs.map((tv) => {
        const tvKey = tvKeyOf(tv) ?? ''
        const hangsOn = ({ panels }: Wall) => panels.some((panel) => panel.tvKey === tvKey)
        const isHere = hangsOn(wall)
        const other = isHere ? undefined : walls.find((one) => one.id !== wall.id && hangsOn(one))
        const name = wallTvLabel(tv)
        return (
          <label key={tvKey} className={styles.tv} data-taken={other ? '' : undefined}>
            <SingleTvIcon orientation={tv.orientation} />
            <span className={styles.name}>
              {name}
              {other && <span className={styles.quiet}>On {other.name}</span>}
            </span>
            <span {...tooltipAttributes(other && `Take it off ${other.name} first`)}>
              <Switch
                label={`${name} on this wall`}
                checked={isHere}
                disabled={Boolean(other)}
                onChange={() => (isHere ? takeOff(tvKey) : hang(tv, tvKey))}
              />
            </span>
          </label>
        )
      })}
      {wall.panels
        .filter(({ tvKey }) => !saved.has(tvKey))
        .map(({ tvKey, orientation }) => (
          <div key={tvKey} className={styles.tv}>
            <SingleTvIcon orientation={orientation} />
            <span className={styles.name}>A removed TV</span>
            <Button small onClick={() => takeOff(tvKey)}>
              Remove
            </Button>
          </div>
        ))}
    </section>
  )
}

/** Places a new TV to the right of all others, level with the top of the highest one. */
function newPanel({ panels, gapCm }: Wall, tv: WindowTv, tvKey: TvKey): WallPanel {
  const bounds = wallBounds(panels)
  return {
    tvKey,
    sizeInches: guessSizeInches(tv),
    orientation: tv.orientation ?? panels[0]?.orientation ?? 'landscape',
    x: panels.length > 0 ? bounds.x + bounds.width + gapCm : 0,
    y: bounds.y,
  }
}

function Gap({ gapCm, edits }: { gapCm: number; edits: EditableWall }) {
  const { changeGap, saveGap } = edits
  /** The text in the field while the user is typing. It may not be a valid gap yet. */
  const [typed, setTyped] = useState<string | null>(null)
  const set = (gap: number) => changeGap(Math.min(WIDEST_GAP_CM, Math.max(MIN_GAP_CM, gap || 0)))
  const label = 'Gap between screens'
  return (
    <section>
      <h2>
        Gap
        <InfoMark
          label="About the gap"
          text={`Measure from screen edge to screen edge, bezels included, so it's never less than the two bezels (${MIN_GAP_CM} cm). Changing it re-spaces your TVs.`}
        />
      </h2>
      <div className={styles.gap}>
        <TextField
          type="number"
          label={label}
          hideLabel
          value={typed ?? String(gapCm)}
          min={MIN_GAP_CM}
          max={WIDEST_GAP_CM}
          step={0.5}
          trailing={<span className={styles.quiet}>cm</span>}
          onChange={(text) => {
            setTyped(text)
            set(Number(text))
          }}
          onBlur={() => {
            setTyped(null)
            saveGap()
          }}
        />
        <Slider
          label={label}
          value={Math.min(SLIDER_END_CM, gapCm)}
          min={MIN_GAP_CM}
          max={SLIDER_END_CM}
          step={0.5}
          onChange={set}
          onCommit={saveGap}
        />
      </div>
    </section>
  )
}

function PanelSettings({ panel, change }: { panel: WallPanel; change: Change }) {
  const tvs = useStoreState((state) => state.tvManagement.selectedTVs)
  const saveTv = useStoreActions((actions) => actions.tvManagement.saveSelectedTV)
  const tv = tvsByKey(tvs).get(panel.tvKey)
  const turn = (orientation: Orientation) => {
    edit({ orientation })
    // Also stores the orientation with the TV itself, so that pictures sent from other screens suit it, too.
    const isAsReported = tv && reportedOrientationOf(tv) === orientation
    if (tv) void saveTv(withOrientationOverride(tv, isAsReported ? 'auto' : orientation))
  }
  const edit = (edited: Parameters<typeof resizePanel>[2]) =>
    change((wall) => ({ ...wall, panels: resizePanel(wall.panels, panel.tvKey, edited) }))
  // If the stored size isn't in the list of sizes, it is added as an option.
  const sizes = [...new Set([...FRAME_SIZES_INCHES, panel.sizeInches])].sort((one, other) => one - other)
  return (
    <section>
      <h2>{wallTvLabel(tv)}</h2>
      <label className={styles.setting}>
        Screen size
        <Select
          label="Screen size"
          value={String(panel.sizeInches)}
          options={sizes.map((inches) => ({ value: String(inches), label: `${inches}″` }))}
          onChange={(inches) => edit({ sizeInches: Number(inches) })}
        />
      </label>
      <Segments<Orientation>
        label="Orientation"
        value={panel.orientation}
        options={[
          { value: 'landscape', label: 'Landscape' },
          { value: 'portrait', label: 'Portrait' },
        ]}
        onChange={turn}
      />
    </section>
  )
}
