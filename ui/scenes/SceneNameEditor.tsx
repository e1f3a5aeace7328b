import { RenameField } from '../parts/RenameField'
import { nameTooltipAttributes } from '../parts/TooltipLayer'
import { useRenamingState } from '../parts/hooks/useRenamingState'
import styles from './SceneCard.module.css'

interface SceneNameEditorProps {
  name: string
  emoji?: string | null
  /** The accessible name of the text field. */
  label?: string
  /** The time of the last click on "Rename" in the scene's menu. Each new time opens the text field. */
  renameRequest?: number
  onRename(name: string): void
  /** Missing if a click on the name has no effect. */
  onClick?(): void
}

/** The name of a scene or of a recent send to a wall. A double-click turns it into a text field. */
export function SceneNameEditor({
  name,
  emoji,
  label = 'Scene name',
  renameRequest,
  onRename,
  onClick,
}: SceneNameEditorProps) {
  const [isEditing, setEditing] = useRenamingState(renameRequest)

  return (
    <span className={styles.name}>
      {emoji && <span aria-hidden>{emoji}</span>}
      {isEditing ? (
        <RenameField
          name={name}
          label={label}
          className={styles.field}
          onDone={(renamed) => {
            setEditing(false)
            if (renamed) onRename(renamed)
          }}
        />
      ) : (
        <span
          className={styles.text}
          onClick={onClick}
          onDoubleClick={() => setEditing(true)}
          {...nameTooltipAttributes(name, 'Double-click to rename')}
        >
          {name}
        </span>
      )}
    </span>
  )
}
