/*
 * Shows the saved mats as a collapsible menu and works out which of them the current settings
 * belong to. The settings come in as a prop and go back to the parent through `onApplyPreset`,
 * while the presets are read and changed through `useMatPreferences`. Local state holds just the
 * chosen preset, the open menu and the row being renamed. Both ways of ending a rename, by key or
 * by leaving the field, run through the field's blur handler, so the blur has to happen before the
 * field is removed.
 */
import { useEffect, useRef, useState, type KeyboardEvent } from 'react'
import { ChevronDown, Pencil, Plus, Star, Trash2 } from 'lucide-react'
import type { MatSettings } from '../../../../shared/bridge/pictures'
import type { MatPreset, MatPresetSettings } from '../../../../shared/bridge/settings'
import { Button } from '../../../parts/Button'
import { joinClassNames } from '../../../parts/joinClassNames'
import { IconButton } from '../../../parts/IconButton'
import { tooltipAttributes, nameTooltipAttributes } from '../../../parts/TooltipLayer'
import { matTypeLabels } from './matTypeLabels'
import { nextUntitledMatName, sameMatSettings } from './matPresets'
import { MatThumb } from './MatThumb'
import { useMatPreferences } from './useMatPreferences'
import styles from './MatPresetBar.module.css'

interface MatPresetBarProps {
  matSettings: MatSettings
  /**
   * Gets the settings as the preset stores them. Nothing here adapts them to the picture's
   * orientation.
   */
  onApplyPreset(settings: MatPresetSettings): void
  /**
   * Also hides an open menu, but without resetting `isOpen`, so the menu can reappear once the bar
   * is enabled again.
   */
  disabled?: boolean
  imageSrc?: string | null
}

/** The user's saved mats (presets), with buttons to apply, add, rename and delete them and to choose the default. */
export function MatPresetBar({ matSettings, onApplyPreset, disabled, imageSrc }: MatPresetBarProps) {
  const { presets, defaultPresetId, loaded, savePreset, updatePreset, deletePreset, setDefault } =
    useMatPreferences()
  // The preset last applied or created here. It stays set while the mat is edited, which makes
  // `isModified` possible. After a deletion the id matches no preset, and `selected` becomes
  // undefined.
  const [selectedId, setSelectedId] = useState<string | null>(null)
  const [isOpen, setOpen] = useState(false)
  const [renamedId, setRenamedId] = useState<string | null>(null)
  const bar = useRef<HTMLDivElement>(null)
  const opener = useRef<HTMLButtonElement>(null)
  /**
   * The id of the preset whose name field was just closed with Enter or Escape. The preset's button then gets the
   * focus, so that the next Escape closes this menu and not the dialog around it.
   */
  const justNamedId = useRef<string | null>(null)

  const selected = presets.find(({ id }) => id === selectedId)
  // Without a chosen preset, the first one with equal settings lends its name. A chosen preset
  // takes precedence even when the settings differ: pick “Oak”, widen its top border, and the
  // opener reads “Oak*” instead of “Custom mat”.
  const named = selected ?? presets.find(({ settings }) => sameMatSettings(settings, matSettings))
  const isModified = selected !== undefined && !sameMatSettings(selected.settings, matSettings)

  useEffect(() => {
    if (!isOpen) return
    const onPress = (event: MouseEvent) => {
      const element = bar.current
      // Presses inside the bar are left to its own buttons. Otherwise a press on the opener would
      // close the menu here, and the click that follows would open it again.
      if (!element || (event.target instanceof Node && element.contains(event.target))) return
      // If the user is typing a preset's name, takes the focus from the text field first. This saves the name, which
      // would otherwise be lost with the field.
      const { activeElement } = document
      if (activeElement instanceof HTMLElement && element.contains(activeElement)) activeElement.blur()
      setOpen(false)
      // Covers a name field that is open but doesn't have the focus, as no blur ends the renaming
      // then.
      setRenamedId(null)
    }
    // Listens in the capture phase, so an element that stops the event's propagation can't keep
    // the menu open.
    document.addEventListener('mousedown', onPress, true)
    return () => document.removeEventListener('mousedown', onPress, true)
  }, [isOpen])

  // Moves the focus to the opener because the focused button may vanish with the menu. Presses
  // outside don't come through here, as they should leave the focus where the user pressed.
  const close = () => {
    setOpen(false)
    opener.current?.focus()
  }
  const onKeyDown = (event: KeyboardEvent) => {
    // `PresetNameField` prevents the default of its own Escape, which then bubbles up to here. The
    // first Escape thus ends the renaming, and the next one closes the menu.
    if (event.key !== 'Escape' || !isOpen || event.defaultPrevented) return
    // Escape should only close this menu. The dialog around it stays open if the event's default is prevented.
    event.preventDefault()
    close()
  }
  const keep = async () => {
    const preset = await savePreset(nextUntitledMatName(presets), matSettings)
    // Without a saved preset there is nothing to select or name, so the menu stays as it was.
    if (!preset) return
    setSelectedId(preset.id)
    setOpen(true)
    setRenamedId(preset.id)
  }

  return (
    <div ref={bar} className={styles.bar} onKeyDown={onKeyDown}>
      <div className={styles.header}>
        <h3>Presets</h3>
        {isModified && (
          <Button
            small
            variant="quiet"
            disabled={disabled}
            {...tooltipAttributes(`Update “${selected.name}” with these changes`)}
            onClick={() => void updatePreset(selected.id, { settings: matSettings })}
          >
            Update
          </Button>
        )}
        <IconButton
          small
          label="Save current mat as a new preset"
          icon={<Plus />}
          disabled={disabled}
          onClick={() => void keep()}
        />
      </div>
      <button
        ref={opener}
        type="button"
        className={styles.opener}
        aria-expanded={isOpen}
        disabled={disabled}
        onClick={() => setOpen(!isOpen)}
        {...nameTooltipAttributes(named?.name)}
      >
        <MatThumb settings={matSettings} imageSrc={imageSrc} size={28} />
        <span className={styles.name}>
          {named
            ? `${named.name}${isModified ? '*' : ''}`
            : loaded && (presets.length ? 'Custom mat' : 'No presets yet')}
        </span>
        <ChevronDown aria-hidden />
      </button>
      {isOpen && !disabled && (
        <ul className={styles.menu} aria-label="Presets">
          {presets.length === 0 && <li className={styles.empty}>Save a mat with + to reuse it later.</li>}
          {presets.map((preset) => (
            <li key={preset.id} className={joinClassNames(styles.row, preset === named && styles.current)}>
              {preset.id === renamedId ? (
                <>
                  <MatThumb settings={preset.settings} imageSrc={imageSrc} />
                  <PresetNameField
                    preset={preset}
                    onEnd={(name, isByKey) => {
                      // Has to be set before the field is replaced, because the ref callback of
                      // the returning button reads it. After a press elsewhere it is null, and the
                      // focus stays where the user put it.
                      justNamedId.current = isByKey ? preset.id : null
                      setRenamedId(null)
                      if (name !== null) void updatePreset(preset.id, { name })
                    }}
                  />
                </>
              ) : (
                <>
                  <button
                    ref={(button) => {
                      // React calls an inline ref callback again after each render, with null and
                      // then with the button. Clearing the id at the first match keeps later
                      // renders from stealing the focus.
                      if (!button || justNamedId.current !== preset.id) return
                      justNamedId.current = null
                      button.focus()
                    }}
                    type="button"
                    className={styles.apply}
                    aria-current={preset === named || undefined}
                    {...nameTooltipAttributes(preset.name, 'Apply preset')}
                    onClick={() => {
                      onApplyPreset(preset.settings)
                      // Marks the pressed preset even if another one has equal settings, and lets
                      // later edits count as changes to it.
                      setSelectedId(preset.id)
                      close()
                    }}
                  >
                    <MatThumb settings={preset.settings} imageSrc={imageSrc} />
                    <span className={styles.texts}>
                      <span className={styles.name}>{preset.name}</span>
                      <span className={styles.type}>{matTypeLabels[preset.settings.type]}</span>
                    </span>
                  </button>
                  <IconButton
                    small
                    label="Rename preset"
                    icon={<Pencil />}
                    onClick={() => setRenamedId(preset.id)}
                  />
                  <IconButton
                    small
                    label={preset.id === defaultPresetId ? 'Remove default mat' : 'Make default mat'}
                    icon={<Star fill={preset.id === defaultPresetId ? 'currentColor' : 'none'} />}
                    onClick={() => void setDefault(preset.id)}
                  />
                  <IconButton
                    small
                    label="Delete preset"
                    icon={<Trash2 />}
                    onClick={() => {
                      // The pressed button disappears with its row. If the focus were lost with
                      // it, the next Escape would no longer reach this bar's key handler.
                      opener.current?.focus()
                      void deletePreset(preset.id)
                    }}
                  />
                </>
              )}
            </li>
          ))}
        </ul>
      )}
    </div>
  )
}

/**
 * The text field for a preset's name. Calls `onEnd` with the new name, or with null after Escape. `isByKey` is true if
 * Enter or Escape has ended the editing.
 */
function PresetNameField({
  preset,
  onEnd,
}: {
  preset: MatPreset
  onEnd(name: string | null, isByKey: boolean): void
}) {
  // A ref and not state, because `blur()` runs the blur handler at once, before a render could
  // deliver a new state. Null means that the field lost the focus without Enter or Escape.
  const endingKey = useRef<string | null>(null)
  return (
    <input
      type="text"
      autoFocus
      aria-label="Preset name"
      className={styles.field}
      defaultValue={preset.name}
      onFocus={(event) => event.currentTarget.select()}
      onBlur={(event) => {
        const { current: key } = endingKey
        // With “Linen” typed, Enter gives ('Linen', true), a press elsewhere ('Linen', false) and
        // Escape (null, true).
        onEnd(key === 'Escape' ? null : event.currentTarget.value, key !== null)
      }}
      onKeyDown={(event) => {
        if (event.key !== 'Enter' && event.key !== 'Escape') return
        event.preventDefault()
        // Must precede `blur()`, or Escape would save the typed name.
        endingKey.current = event.key
        event.currentTarget.blur()
      }}
    />
  )
}
