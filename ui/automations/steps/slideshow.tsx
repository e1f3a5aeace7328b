import { GalleryHorizontalEnd } from 'lucide-react'
import type { SlideshowStep } from '../../../shared/bridge/automations'
import type { SlideshowMode } from '../../../shared/bridge/tv'
import { SLIDESHOW_INTERVAL_OPTIONS } from '../../tv/settings/settingOptions'
import type { StepFormProps, StepType } from '../stepTypes'
import { Pills } from '../wizard/Pills'

interface Settings {
  mode: SlideshowMode
  /** How long each picture is shown, in minutes. */
  duration: string
}

export const slideshow: StepType<SlideshowStep['params'], Settings> = {
  icon: GalleryHorizontalEnd,
  card: { title: 'Slideshow', tooltip: 'Change slideshow mode and duration.' },
  pill: { color: '#5e9fff', label: 'Slideshow' },
  read: ({ mode, duration }) => ({
    mode: (mode || 'shuffled') as SlideshowMode,
    // A slideshow that is off is stored with the duration "0". The form begins with an hour instead: with "0", the
    // slideshow would stay off even after the user has turned it on.
    duration: !duration || duration === '0' ? '60' : String(duration),
  }),
  Form: SlideshowForm,
  build: ({ mode, duration }) => ({ mode, duration: mode === 'off' ? '0' : duration }),
  describe: ({ mode }) => (mode === 'off' ? 'Turn slideshow off' : `Set slideshow to ${mode || 'shuffled'}`),
  review: ({ mode, duration }) =>
    mode === 'off' ? 'turn slideshow off' : `set slideshow to ${mode} (${duration} min)`,
}

const modes = [
  { value: 'shuffled', label: 'Shuffled' },
  { value: 'sequential', label: 'Sequential' },
  { value: 'off', label: 'Turn Off' },
]

function SlideshowForm({ settings, change }: StepFormProps<Settings>) {
  return (
    <>
      <Pills
        label="Slideshow Mode"
        options={modes}
        isChosen={(mode) => mode === settings.mode}
        onChoose={(mode) => change({ mode: mode as SlideshowMode })}
      />
      {settings.mode !== 'off' && (
        <Pills
          label="Duration"
          options={SLIDESHOW_INTERVAL_OPTIONS}
          isChosen={(minutes) => minutes === settings.duration}
          onChoose={(duration) => change({ duration })}
        />
      )}
    </>
  )
}
