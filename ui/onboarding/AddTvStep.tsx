/*
 * Lets the user add TVs during onboarding, by a network scan or by typing an IP address. One
 * adding state and one scan state are created in the step and passed down to the views, which hold
 * no state themselves. Choosing a found TV or connecting to an address goes through the adding
 * state, and as soon as that has a TV to name, the naming form replaces everything else. Otherwise
 * the step shows either the list of found TVs or the search view with its two tabs.
 */
import { useState } from 'react'
import { Check, Radar } from 'lucide-react'
import type { DiscoveredTv } from '../../shared/bridge/tv'
import { BackButton } from '../parts/BackButton'
import { Button } from '../parts/Button'
import { Notice } from '../parts/Notice'
import { onEnter } from '../parts/onEnter'
import { ProgressBar } from '../parts/ProgressBar'
import { Row } from '../parts/Row'
import { Segments } from '../parts/Segments'
import { Tag } from '../parts/Tag'
import { TextField } from '../parts/TextField'
import { useStoreState } from '../appStore'
import { macPermissionHint } from '../window/macPermissionHint'
import { useAddTv, type AddingTv } from '../tv/adding/useAddTv'
import { useTvScanOnRequest } from '../tv/adding/useTvScanOnRequest'
import { Step, type StepProps } from './Step'
import styles from './Steps.module.css'

/**
 * Derived from the hook, so the prop type of ScanView follows when the hook's result changes.
 */
type Scan = ReturnType<typeof useTvScanOnRequest>

export function AddTvStep({ onNext, onBack }: StepProps) {
  const adding = useAddTv({ isOnboarding: true })
  const scan = useTvScanOnRequest()
  // Counts saved TVs, not found ones, so "Continue" appears only once a TV has been added.
  const hasTvs = useStoreState((state) => state.tvManagement.selectedTVs.length > 0)
  const [isManual, setManual] = useState(false)
  // How many TVs were in the list of found TVs when the user left it. The list opens again when the scan finds more.
  const [leftAt, setLeftAt] = useState(0)

  // This return must stay below all hooks, because React needs the same hooks to run in each
  // render.
  if (adding.naming) return <NamingView naming={adding.naming} />

  const { scanned, total } = scan.progress
  // Shared by the list and the search view. "Continue" is created when the first TV is saved, and
  // `autoFocus` moves the focus to it at that moment.
  const actions = (
    <>
      <Button onClick={onBack}>Back</Button>
      <Button onClick={onNext}>Skip</Button>
      {hasTvs && (
        <Button variant="primary" autoFocus onClick={onNext}>
          Continue
        </Button>
      )}
    </>
  )
  // If the user leaves the list at 2 TVs, `leftAt` is 2 and 2 > 2 is false, so the search view
  // shows. A third TV makes it 3 > 2 and the list opens again. On the manual tab the list stays
  // closed, so that new results don't interrupt typing.
  if (!isManual && scan.tvs.length > leftAt) {
    return (
      <Step
        title="We found some!"
        text="Listed below are the Frame TV's we found on your network."
        aboveTitle={
          <span className={styles.back}>
            <BackButton onClick={() => setLeftAt(scan.tvs.length)} />
          </span>
        }
        actions={actions}
      >
        {adding.error && <Notice tone="danger">{adding.error}</Notice>}
        {scan.isScanning && (
          <ProgressBar label="Scan" fraction={scanned / total} className={styles.stillScanning} />
        )}
        <div className={styles.found}>
          {scan.tvs.map((tv) => (
            <FoundTv key={tv.ip} tv={tv} adding={adding} />
          ))}
        </div>
      </Step>
    )
  }

  const startScan = () => {
    // With 0, a single found TV is enough to open the list again, even if the user left a longer
    // list before.
    setLeftAt(0)
    void scan.scan()
  }
  return (
    <Step title="Add Your First TV" text="Find your Samsung Frame TV's on the network." actions={actions}>
      <div className={styles.search}>
        <Segments
          label="How to find the TV"
          value={isManual ? 'manual' : 'scan'}
          options={[
            { value: 'scan', label: 'Scan' },
            { value: 'manual', label: 'Manual IP' },
          ]}
          onChange={(tab) => {
            setManual(tab === 'manual')
            // Both tabs show the same error, so without this a failed connection would still be
            // reported on the tab that the user switches to.
            adding.clearError()
          }}
        />
        {isManual ? (
          <ManualView adding={adding} />
        ) : (
          <ScanView adding={adding} scan={scan} onScan={startScan} />
        )}
      </div>
    </Step>
  )
}

/**
 * The "No TVs found" text needs a scan that has ended, at least one scanned address and an empty
 * list. It is therefore absent before the first scan, and also after the user has left a list that
 * has TVs in it.
 */
function ScanView({ adding, scan, onScan }: { adding: AddingTv; scan: Scan; onScan(): void }) {
  const { scanned, total, found } = scan.progress
  return (
    <>
      <Button variant="primary" autoFocus icon={<Radar />} busy={scan.isScanning} onClick={onScan}>
        {scan.isScanning ? 'Scanning...' : 'Scan Network'}
      </Button>
      <div className={styles.progress}>
        {scan.isScanning && (
          <>
            <ProgressBar label="Scan" fraction={scanned / total} />
            {scanned}/{total} scanned ({found} found)
          </>
        )}
        {!scan.isScanning && scanned > 0 && scan.tvs.length === 0 && (
          <span>
            No TVs found. Turn your TV on and any VPN off, then scan again, or enter the TV&apos;s IP address.{' '}
            {macPermissionHint('Local Network')}
          </span>
        )}
      </div>
      {adding.error && <Notice tone="danger">{adding.error}</Notice>}
    </>
  )
}

/**
 * The typed address lives in the adding state of the step, so it isn't lost when this view is
 * removed by a change of tab.
 */
function ManualView({ adding: { byAddress, error } }: { adding: AddingTv }) {
  return (
    <div className={styles.manual}>
      <TextField
        label="IP Address"
        hideLabel
        placeholder="e.g., 192.168.1.100"
        inputMode="decimal"
        autoFocus
        value={byAddress.typedAddress}
        onChange={byAddress.typeAddress}
        onKeyDown={onEnter(byAddress.connect)}
        error={error}
        hint={byAddress.hint ?? undefined}
      />
      <Button
        variant="primary"
        busy={byAddress.isConnecting}
        disabled={!byAddress.canConnect}
        onClick={byAddress.connect}
      >
        {byAddress.isConnecting ? ' ...' : 'Connect'}
      </Button>
    </div>
  )
}

/**
 * The button's label includes the TV's name, because a screen reader would otherwise read several
 * identical "Add" buttons. Once the TV is saved, a tag takes the button's place.
 */
function FoundTv({ tv, adding }: { tv: DiscoveredTv; adding: AddingTv }) {
  return (
    <Row title={tv.name} description={tv.ip}>
      {adding.isSaved(tv) ? (
        <Tag tone="success">
          <Check size={13} aria-hidden /> Added
        </Tag>
      ) : (
        <Button small aria-label={`Add ${tv.name}`} onClick={() => adding.choose(tv)}>
          Add
        </Button>
      )}
    </Row>
  )
}

/**
 * The caller renders this only while there is a TV to name, hence the non-null type. Focusing the
 * field selects the whole name, so typing replaces the suggestion.
 */
function NamingView({ naming }: { naming: NonNullable<AddingTv['naming']> }) {
  const { tv } = naming
  return (
    <Step
      title="Name Your TV"
      text={
        <>
          <strong className={styles.foundMark}>
            <Check aria-hidden /> TV Found!
          </strong>
          <br />
          Found {tv.name || 'TV'} at {tv.ip}. Give it a name:
        </>
      }
      actions={
        <>
          <Button onClick={naming.back}>Back</Button>
          <Button variant="primary" disabled={!naming.canSave} onClick={naming.save}>
            Add TV
          </Button>
        </>
      }
    >
      <TextField
        label="TV Name"
        placeholder="e.g., Living Room TV"
        autoFocus
        value={naming.name}
        onChange={naming.setName}
        onFocus={(event) => event.target.select()}
        onKeyDown={onEnter(naming.save)}
      />
    </Step>
  )
}
