import { useState } from 'react'
import { Check, Radar, Tv } from 'lucide-react'
import type { DiscoveredTv } from '../../../shared/bridge/tv'
import { Button } from '../../parts/Button'
import { Dialog } from '../../parts/Dialog'
import { onEnter } from '../../parts/onEnter'
import { ProgressBar } from '../../parts/ProgressBar'
import { Row } from '../../parts/Row'
import { Segments } from '../../parts/Segments'
import { Tag } from '../../parts/Tag'
import { TextField } from '../../parts/TextField'
import { macPermissionHint } from '../../window/macPermissionHint'
import { useAddTv, type AddingTv } from './useAddTv'
import { useTvScanOnRequest } from './useTvScanOnRequest'
import styles from './AddTvModal.module.css'

interface AddTvModalProps {
  isOpen: boolean
  /**
   * Called when the user closes the dialog. After a TV was saved, the dialog stays open, so that the user can add
   * another one.
   */
  onClose(): void
}

/** Lets the user find a TV by a scan or by its IP address, and save it under a name. */
export function AddTvModal({ isOpen, onClose }: AddTvModalProps) {
  const [wasOpen, setWasOpen] = useState(isOpen)
  const [opening, setOpening] = useState(0)
  if (isOpen !== wasOpen) {
    setWasOpen(isOpen)
    if (isOpen) setOpening(opening + 1)
  }
  // A new key for each opening resets the dialog. Late answers to requests of the previous opening are then ignored.
  return <AddTv key={opening} isOpen={isOpen} onClose={onClose} />
}

function AddTv({ isOpen, onClose }: AddTvModalProps) {
  const [tab, setTab] = useState<'scan' | 'manual'>('scan')
  const adding = useAddTv()
  const scan = useTvScanOnRequest({ listsTvsDuringScan: isOpen })

  const { byAddress, naming } = adding
  if (naming) {
    return (
      <Dialog
        isOpen={isOpen}
        onClose={onClose}
        title="Name Your TV"
        actions={
          <>
            <Button onClick={naming.back}>Back</Button>
            <Button variant="primary" disabled={!naming.canSave} onClick={naming.save}>
              Add TV
            </Button>
          </>
        }
      >
        <div className={styles.naming}>
          <h3>
            <Check aria-hidden /> TV Found!
          </h3>
          <p className={styles.lead}>
            Found {naming.tv.name || 'TV'} at {naming.tv.ip}. Give it a name:
          </p>
          <TextField
            label="TV Name"
            placeholder="e.g., Living Room TV"
            value={naming.name}
            onChange={naming.setName}
            autoFocus
            onFocus={(event) => event.target.select()}
            onKeyDown={onEnter(naming.save)}
          />
        </div>
      </Dialog>
    )
  }

  return (
    <Dialog
      isOpen={isOpen}
      onClose={onClose}
      title="Add TV"
      actions={
        tab === 'manual' && (
          <>
            <Button onClick={onClose}>Cancel</Button>
            <Button
              variant="primary"
              busy={byAddress.isConnecting}
              disabled={!byAddress.canConnect}
              onClick={byAddress.connect}
            >
              {!byAddress.isConnecting ? 'Connect' : adding.checking ? 'Checking Art Mode…' : 'Connecting...'}
            </Button>
          </>
        )
      }
    >
      <Segments
        label="How to find the TV"
        value={tab}
        options={[
          { value: 'scan', label: 'Scan Network' },
          { value: 'manual', label: 'Manual IP' },
        ]}
        onChange={(next) => {
          setTab(next)
          adding.clearError()
        }}
      />
      {tab === 'scan' ? <ScanTab adding={adding} scan={scan} /> : <ManualTab adding={adding} />}
    </Dialog>
  )
}

const checkingHint = ({ checking }: AddingTv) =>
  checking && `Checking that ${checking.name || 'this TV'} has Art Mode. If the TV asks, choose Allow.`

function ScanTab({ adding, scan }: { adding: AddingTv; scan: ReturnType<typeof useTvScanOnRequest> }) {
  const { isScanning, tvs, progress } = scan
  return (
    <div className={styles.tab}>
      <p className={styles.lead}>
        Scan your local network for Samsung Frames and other Samsung TVs with Art Mode.
      </p>
      <div className={styles.scan}>
        <Button variant="primary" icon={<Radar />} busy={isScanning} onClick={scan.scan}>
          {isScanning ? 'Scanning...' : 'Scan Network'}
        </Button>
        {isScanning && (
          <div className={styles.progress}>
            <ProgressBar label="Scan" fraction={progress.scanned / progress.total} />
            <span>
              Scanned {progress.scanned}/{progress.total} ({Math.max(progress.found, tvs.length)} found)
            </span>
          </div>
        )}
      </div>
      {adding.error && (
        <p role="alert" className={styles.error}>
          {adding.error}
        </p>
      )}
      {adding.checking && (
        <p role="status" className={styles.hint}>
          {checkingHint(adding)}
        </p>
      )}
      {tvs.length > 0 && (
        <div className={styles.found}>
          {tvs.map((tv) => (
            <Row key={tv.ip} icon={<Tv />} title={tv.name} description={tv.ip}>
              <SelectButtonOrAddedTag tv={tv} adding={adding} />
            </Row>
          ))}
        </div>
      )}
      {!isScanning && tvs.length === 0 && (
        <p className={styles.nothing}>
          No TVs found yet. Click &quot;Scan Network&quot; to search.
          {progress.scanned > 0 && (
            <>
              {' '}
              Make sure the TV is on and connected to the same network. If this computer uses a VPN, turn it
              off. {macPermissionHint('Local Network')}
            </>
          )}
        </p>
      )}
    </div>
  )
}

function SelectButtonOrAddedTag({ tv, adding }: { tv: DiscoveredTv; adding: AddingTv }) {
  if (adding.isSaved(tv)) return <Tag tone="success">Added</Tag>
  const isChecked = adding.checking?.ip === tv.ip
  return (
    <Button
      small
      aria-label={isChecked ? undefined : `Select ${tv.name}`}
      busy={isChecked}
      disabled={adding.checking !== null}
      onClick={() => adding.choose(tv)}
    >
      {isChecked ? 'Checking Art Mode…' : 'Select'}
    </Button>
  )
}

function ManualTab({ adding }: { adding: AddingTv }) {
  const { typedAddress, typeAddress, hint, connect } = adding.byAddress
  return (
    <div className={styles.tab}>
      <p className={styles.lead}>
        Enter the IP address of your Samsung Frame, or another Samsung TV with Art Mode.
      </p>
      <TextField
        label="IP Address"
        placeholder="e.g., 192.168.1.100"
        inputMode="decimal"
        autoFocus
        value={typedAddress}
        onChange={typeAddress}
        onKeyDown={onEnter(connect)}
        error={adding.error}
        hint={checkingHint(adding) ?? hint ?? undefined}
      />
    </div>
  )
}
