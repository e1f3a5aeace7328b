import { NameField } from '../parts/NameField'
import { tooltipWhenCut } from '../parts/Tooltip'
import { useRenaming } from '../parts/useRenaming'
import styles from './SceneCard.module.css'

interface SceneNameEditorProps {
  name: string
  /** Stands before the name. */
  emoji?: string | null
  /** What the field is called for those who can't see it. */
  label?: string
  /** A new time opens the name for editing. */
  renameRequest?: number
  onRename(name: string): void
  /** Left out where a click on the name does nothing. */
  onClick?(): void
}

/** A name on a card, which a double-click lets change in place. */
export function SceneNameEditor({
  name,
  emoji,
  label = 'Scene name',
  renameRequest,
  onRename,
  onClick,
}: SceneNameEditorProps) {
  const [isEditing, setEditing] = useRenaming(renameRequest)

  return (
    <span className={styles.name}>
      {emoji && <span aria-hidden>{emoji}</span>}
      {isEditing ? (
        <NameField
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
          {...tooltipWhenCut(name, 'Double-click to rename')}
        >
          {name}
        </span>
      )}
    </span>
  )
}
