import type { ReactNode } from 'react'
import { Card } from '../../parts/Card'
import { Row } from '../../parts/Row'
import { Segments, type Segment } from '../../parts/Segments'
import { Slider } from '../../parts/Slider'
import { Switch } from '../../parts/Switch'
import type { WindowTv } from '../../window/savedTvs'
import type { TvAvailability } from '../connection/tvAvailability'
import { ArtSettingsPlaceholder } from './ArtSettingsPlaceholder'
import {
  MOTION_SENSITIVITY_OPTIONS,
  MOTION_TIMER_OPTIONS,
  SLIDESHOW_INTERVAL_OPTIONS,
} from './settingOptions'
import { useArtSettingsOfConnectedTv } from './useArtSettingsOfConnectedTv'
import styles from './ArtSettingsPanel.module.css'
import { tvKeyOf } from '../../../shared/tvKeys'

interface ArtSettingsPanelProps {
  tv: WindowTv
  /** Null until the host has reported the state of the connection. */
  availability: TvAvailability | null
  /** The text that is shown if there is no connection to the TV. Null if the page already says so elsewhere. */
  idleNote?: string | null
  logTag?: string
}

/** The settings of a TV's Art Mode: display, motion sensor and slideshow. */
export function ArtSettingsPanel({
  tv,
  availability,
  idleNote = 'Connect to your TV to adjust art settings.',
  logTag,
}: ArtSettingsPanelProps) {
  switch (availability) {
    case 'ready':
      // The key makes React create a new component for each TV. The old component then sends waiting slider values to
      // its own TV, not to the new one.
      return <Settings key={tvKeyOf(tv)} {...{ tv, logTag }} />
    case 'awaiting':
      return <ArtSettingsPlaceholder note="Waiting for approval on your TV..." />
    case 'connecting':
      return <ArtSettingsPlaceholder note="Connecting to TV..." />
    default:
      return <ArtSettingsPlaceholder note={availability && idleNote} />
  }
}

function Settings({ tv, logTag }: Pick<ArtSettingsPanelProps, 'tv' | 'logTag'>) {
  const settings = useArtSettingsOfConnectedTv(tv, logTag)
  const { values } = settings
  if (settings.isLoading) return <ArtSettingsPlaceholder note="Loading settings..." />

  return (
    <div className={styles.cards}>
      <Card title="Display">
        <Row title="Brightness">
          <Slider
            value={values.brightness}
            min={0}
            max={10}
            format={String}
            onChange={settings.setBrightness}
            className={styles.slider}
          />
        </Row>
        <Row title="Color Tone">
          <Slider
            value={values.colorTone}
            min={-5}
            max={5}
            format={(value) => (value > 0 ? `+${value}` : String(value))}
            onChange={settings.setColorTone}
            className={styles.tone}
          />
        </Row>
      </Card>
      <Card title="Motion Sensor">
        <LabelledSegments
          label="Sensitivity"
          value={values.motionSensitivity}
          options={MOTION_SENSITIVITY_OPTIONS}
          onChange={settings.setMotionSensitivity}
        />
        <LabelledSegments
          label="Turn off after"
          value={values.motionTimer}
          options={MOTION_TIMER_OPTIONS}
          onChange={settings.setMotionTimer}
        />
        <Row title="Night Mode" description="Adjust brightness based on ambient light">
          <Switch checked={values.nightMode} onChange={settings.setNightMode} />
        </Row>
      </Card>
      <Card title="Slideshow">
        {values.hasSlideshow ? (
          <>
            <Row title="Enable Slideshow" description="Automatically cycle through photos">
              <Switch checked={values.slideshowOn} onChange={settings.setSlideshowOn} />
            </Row>
            {values.slideshowOn && (
              <>
                <LabelledSegments
                  label="Duration"
                  value={values.slideshowInterval}
                  options={SLIDESHOW_INTERVAL_OPTIONS}
                  onChange={settings.setSlideshowInterval}
                />
                <Row title="Shuffle">
                  <Switch checked={values.shuffle} onChange={settings.setShuffle} />
                </Row>
              </>
            )}
          </>
        ) : (
          <Note>Slideshow isn&apos;t available on this TV.</Note>
        )}
      </Card>
    </div>
  )
}

const Note = ({ children }: { children: ReactNode }) => <p className={styles.note}>{children}</p>

interface LabelledSegmentsProps {
  label: string
  value: string
  options: Segment<string>[]
  onChange(value: string): void
}

/** Shows the options in a row of their own below the label, because up to seven options don't fit beside it. */
function LabelledSegments({ label, ...segments }: LabelledSegmentsProps) {
  return (
    <div className={styles.choice}>
      <span>{label}</span>
      <Segments label={label} {...segments} className={styles.segments} />
    </div>
  )
}
