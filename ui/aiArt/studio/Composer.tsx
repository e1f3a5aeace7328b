import { useRef, type KeyboardEvent, type Ref } from 'react'
import {
  ImagePlus,
  ImageUp,
  Palette,
  RectangleHorizontal,
  RectangleVertical,
  Sparkles,
  X,
} from 'lucide-react'
import { Button } from '../../parts/Button'
import { joinClassNames } from '../../parts/joinClassNames'
import { IconButton } from '../../parts/IconButton'
import { onEnter } from '../../parts/onEnter'
import { Segments } from '../../parts/Segments'
import { Spinner } from '../../parts/Spinner'
import { TextField } from '../../parts/TextField'
import { tooltipAttributes } from '../../parts/TooltipLayer'
import type { AiOptions, AiUsage } from '../aiArtApi'
import { photoPreviewAddress } from '../framing/PhotoFraming'
import { styleSampleUrl } from './styleExamples'
import { StylePicker } from './StylePicker'
import type { Studio } from './useStudio'
import styles from './Composer.module.css'

interface ComposerProps {
  studio: Studio
  options: AiOptions
  usage: AiUsage | null
  descriptionRef: Ref<HTMLTextAreaElement>
}

const orientations = [
  { value: 'landscape', label: 'Landscape', icon: <RectangleHorizontal /> },
  { value: 'portrait', label: 'Portrait', icon: <RectangleVertical /> },
] as const

const longestText = 1000

/** The controls for the next painting: description, style, orientation and the "Generate" button. */
export function Composer({ studio, options, usage, descriptionRef }: ComposerProps) {
  const { mode, words, setWords, inspiration, pending, error, openRecap } = studio
  const chip = useRef<HTMLButtonElement>(null)

  const openRecapOnCommandEnter = (event: KeyboardEvent) => {
    if (event.metaKey || event.ctrlKey) onEnter(openRecap)(event)
  }
  return (
    <div className={styles.place}>
      {studio.isPickerOpen && (
        <StylePicker
          chip={chip}
          styles={options.styles}
          examples={options.examples}
          mode={mode}
          chosen={studio.style?.id ?? null}
          onChoose={studio.chooseStyle}
          onClose={() => studio.setPickerOpen(false)}
        />
      )}
      <div className={joinClassNames(styles.composer, styles[mode])}>
        {mode === 'photo' ? (
          <div {...tooltipAttributes('e.g. make it autumn')}>
            <TextField
              hideLabel
              label="Note"
              placeholder="Add a note (optional)"
              maxLength={longestText}
              value={words}
              onChange={setWords}
              onKeyDown={onEnter(openRecap)}
            />
          </div>
        ) : (
          <div>
            {inspiration && (
              <div className={styles.inspiration}>
                <img src={photoPreviewAddress(inspiration)} alt="" />
                <p>
                  <strong>Inspiration photo</strong>
                  <span>Its subjects and colors guide the scene; it isn&apos;t copied.</span>
                </p>
                <IconButton
                  small
                  label="Remove inspiration photo"
                  icon={<X />}
                  onClick={studio.removeInspiration}
                />
              </div>
            )}
            <TextField
              ref={descriptionRef}
              lines={3}
              hideLabel
              label="Description"
              placeholder="Describe a scene to paint, e.g. a quiet harbor at dusk with fishing boats and lanterns"
              maxLength={longestText}
              value={words}
              onChange={setWords}
              onKeyDown={openRecapOnCommandEnter}
            />
          </div>
        )}
        <div className={styles.choices}>
          {mode === 'photo' && pending && (
            <IconButton label="Change photo" icon={<ImageUp />} onClick={() => void studio.choosePhoto()} />
          )}
          {mode === 'describe' && (
            <span {...tooltipAttributes('Add a photo whose subjects and colors guide the scene')}>
              <Button icon={<ImagePlus />} onClick={() => void studio.chooseInspiration()}>
                {inspiration ? 'Change inspiration' : 'Inspiration photo'}
              </Button>
            </span>
          )}
          <StyleChip studio={studio} options={options} chip={chip} />
          <Segments
            iconsOnly
            label="Orientation"
            value={studio.orientation}
            options={orientations}
            onChange={studio.changeOrientation}
          />
          <GenerateButton studio={studio} usage={usage} />
        </div>
        {error && (
          <p role="alert" className={styles.error}>
            {error}
          </p>
        )}
      </div>
    </div>
  )
}

function StyleChip({
  studio,
  options,
  chip,
}: Pick<ComposerProps, 'studio' | 'options'> & { chip: Ref<HTMLButtonElement> }) {
  const { style, isPickerOpen, isStyleHighlighted } = studio
  const picture = style && (style.imageUrl || styleSampleUrl(options.examples, style.id, 'describe'))
  return (
    <Button
      ref={chip}
      aria-haspopup="dialog"
      aria-expanded={isPickerOpen}
      icon={picture ? <img src={picture} alt="" className={styles.avatar} /> : <Palette />}
      className={joinClassNames(
        styles.chip,
        !style && styles.needed,
        isStyleHighlighted && styles.highlighted,
      )}
      onClick={() => studio.setPickerOpen(!isPickerOpen)}
    >
      <span>{style ? `Style: ${style.label}` : 'Choose a style'}</span>
    </Button>
  )
}

function GenerateButton({ studio, usage }: Pick<ComposerProps, 'studio' | 'usage'>) {
  const { isUsedUp, isPainting, isPreparing, canGenerate, missingText, openRecap } = studio
  const label = isUsedUp ? 'None left this month' : isPainting ? 'Painting…' : 'Generate'
  return (
    <span {...tooltipAttributes(missingText)}>
      <Button
        variant="primary"
        icon={isPreparing ? <Spinner /> : <Sparkles />}
        disabled={!canGenerate}
        onClick={() => void openRecap()}
      >
        {label}
        {usage && !isUsedUp && <span className={styles.left}>{usage.remaining} left</span>}
      </Button>
    </span>
  )
}
