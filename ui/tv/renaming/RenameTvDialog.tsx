import { useState } from 'react'
import { Check } from 'lucide-react'
import { Button } from '../../parts/Button'
import { Dialog } from '../../parts/Dialog'
import { onEnter } from '../../parts/onEnter'
import { TextField } from '../../parts/TextField'
import type { WindowTv } from '../../window/savedTvs'
import { useStoreActions } from '../../appStore'
import styles from './RenameTvDialog.module.css'

interface RenameTvDialogProps {
  tv: WindowTv
  /** The TV's current name. Null while the dialog is closed. */
  name: string | null
  onClose(): void
}

export function RenameTvDialog({ tv, name, onClose }: RenameTvDialogProps) {
  const saveTv = useStoreActions((actions) => actions.tvManagement.saveSelectedTV)
  const [text, setText] = useState('')
  const [openedFor, setOpenedFor] = useState(name)
  if (openedFor !== name) {
    setOpenedFor(name)
    if (name !== null) setText(name)
  }

  const save = () => {
    if (!text.trim()) return
    void saveTv({ ...tv, customName: text.trim() })
    onClose()
  }
  return (
    <Dialog
      isOpen={name !== null}
      onClose={onClose}
      size="small"
      title="Rename TV"
      actions={
        <>
          <Button onClick={onClose}>Cancel</Button>
          <Button variant="primary" icon={<Check />} disabled={!text.trim()} onClick={save}>
            Save
          </Button>
        </>
      }
    >
      <p className={styles.renamed}>{[tv.ip, tv.modelName].filter(Boolean).join(' - ')}</p>
      <TextField
        label="TV name"
        hideLabel
        autoFocus
        placeholder="Enter a name for this TV"
        value={text}
        onChange={setText}
        onFocus={(event) => event.target.select()}
        onKeyDown={onEnter(save)}
      />
    </Dialog>
  )
}
