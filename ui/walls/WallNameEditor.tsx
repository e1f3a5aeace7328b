import { Pencil } from 'lucide-react'
import { IconButton } from '../parts/IconButton'
import { RenameField } from '../parts/RenameField'
import { nameTooltipAttributes } from '../parts/TooltipLayer'
import { useRenamingState } from '../parts/hooks/useRenamingState'
import title from '../parts/Title.module.css'
import styles from './WallScreen.module.css'

interface WallNameEditorProps {
  name: string
  /** The time of the last click on "Rename" in the sidebar's menu. Each new time opens the text field. */
  renameRequestedAt?: number
  onRename(name: string): void
}

/** A wall's name as a heading that the user can change. */
export function WallNameEditor({ name, renameRequestedAt, onRename }: WallNameEditorProps) {
  const [isEditing, setEditing] = useRenamingState(renameRequestedAt)

  if (isEditing) {
    return (
      <RenameField
        name={name}
        label="Wall name"
        className={title.field}
        onDone={(renamed) => {
          setEditing(false)
          if (renamed) onRename(renamed)
        }}
      />
    )
  }
  return (
    <span className={styles.title}>
      <button
        type="button"
        className={title.name}
        onClick={() => setEditing(true)}
        {...nameTooltipAttributes(name)}
      >
        {name}
      </button>
      <IconButton small label="Rename wall" icon={<Pencil />} onClick={() => setEditing(true)} />
    </span>
  )
}
