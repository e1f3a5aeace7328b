import { Card } from '../../parts/Card'
import { Segments } from '../../parts/Segments'
import type { WindowTv } from '../../window/savedTvs'
import { useStoreActions, useStoreState } from '../../appStore'
import {
  orientationSettingOf,
  reportedOrientationOf,
  withOrientationOverride,
  type OrientationSetting,
} from '../tvOrientation'
import styles from './TvSettingsModal.module.css'
import { isSameTv } from '../../../shared/tvKeys'

const TV_ORIENTATION_OPTIONS: { label: string; value: OrientationSetting }[] = [
  { label: 'Auto', value: 'auto' },
  { label: 'Landscape', value: 'landscape' },
  { label: 'Portrait', value: 'portrait' },
]

/** Lets the user choose the orientation of the art for a TV: the one that the TV reports, or a fixed one. */
export function TvOrientationSetting({ tv }: { tv: WindowTv }) {
  const saved = useStoreState((state) => state.tvManagement.selectedTVs.find((one) => isSameTv(one, tv)))
  const appOrientation = useStoreState((state) => state.orientationMode.value)
  const save = useStoreActions((actions) => actions.tvManagement.saveSelectedTV)
  if (!saved) return null

  const setting = orientationSettingOf(saved)
  const reported = reportedOrientationOf(saved)
  const followed = appOrientation === 'portrait' ? 'portrait' : 'landscape'
  const note =
    setting !== 'auto'
      ? 'Art sent to this TV is cropped for this, whatever the TV reports.'
      : reported
        ? `This TV reports it hangs ${reported}.`
        : `This TV hasn't said how it hangs, so art follows the app setting (${followed}).`
  return (
    <Card title="Orientation">
      <div className={styles.orientation}>
        <Segments
          label="Orientation"
          value={setting}
          options={TV_ORIENTATION_OPTIONS}
          onChange={(choice) => void save(withOrientationOverride(saved, choice))}
        />
        <p>{note}</p>
      </div>
    </Card>
  )
}
