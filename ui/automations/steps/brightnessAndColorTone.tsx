import { SunMedium, Thermometer } from 'lucide-react'
import type { ReactNode } from 'react'
import type { BrightnessStep, ColorTemperatureStep } from '../../../shared/bridge/automations'
import { parseIntOfFirstPresent } from '../../../shared/jsonObject'
import { Slider } from '../../parts/Slider'
import type { StepType } from '../stepTypes'
import styles from './steps.module.css'

interface Level {
  value: number
}

export const brightness: StepType<BrightnessStep['params'], Level> = {
  icon: SunMedium,
  card: { title: 'Brightness', tooltip: 'Set the TV brightness level.' },
  pill: { color: '#ffb020', label: 'Brightness' },
  read: ({ value }) => ({ value: parseIntOfFirstPresent(value, 5) }),
  Form: ({ settings, change }) => (
    <LevelSlider label="Brightness" value={settings.value} least={0} most={10} onChange={change} />
  ),
  build: ({ value }) => ({ value }),
  describe: ({ value }) => `Brightness ${value}`,
  review: ({ value }) => `set brightness to ${value}`,
}

export const colorTone: StepType<ColorTemperatureStep['params'], Level> = {
  icon: Thermometer,
  card: { title: 'Color Tone', tooltip: 'Make the display cooler or warmer.' },
  pill: { color: '#ff7a59', label: 'Color Tone' },
  read: ({ value }) => ({ value: parseIntOfFirstPresent(value, 0) }),
  Form: ({ settings, change }) => (
    <LevelSlider label="Color Tone" value={settings.value} least={-5} most={5} onChange={change}>
      <div className={styles.ends}>
        <span>Cooler</span>
        <span>Warmer</span>
      </div>
    </LevelSlider>
  ),
  build: ({ value }) => ({ value }),
  describe: ({ value }) => `Color tone ${withSign(value)}`,
  review: ({ value }) => `set color tone to ${withSign(value)}`,
}

const withSign = (value: number) => (Number(value) > 0 ? `+${value}` : String(value))

interface LevelSliderProps extends Level {
  label: string
  least: number
  most: number
  onChange(level: Level): void
  children?: ReactNode
}

function LevelSlider({ label, value, least, most, onChange, children }: LevelSliderProps) {
  return (
    <section>
      <h3 className={styles.label}>{label}</h3>
      <Slider
        label={label}
        className={styles.slider}
        value={value}
        min={least}
        max={most}
        format={least < 0 ? withSign : String}
        onChange={(level) => onChange({ value: level })}
      />
      {children}
    </section>
  )
}
