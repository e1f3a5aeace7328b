import { lazy, Suspense, useEffect, useState, type ReactNode } from 'react'
import {
  Frame,
  Images,
  Monitor,
  Pencil,
  RectangleHorizontal,
  RectangleVertical,
  Search,
  Trash2,
  Upload,
  X,
} from 'lucide-react'
import { StoreProvider } from 'easy-peasy'
import toast from 'react-hot-toast'
import { ActionRow } from '../parts/ActionRow'
import { BackButton } from '../parts/BackButton'
import { Button } from '../parts/Button'
import { joinClassNames } from '../parts/joinClassNames'
import { Card } from '../parts/Card'
import { ConfirmModal } from '../parts/ConfirmModal'
import { Dialog } from '../parts/Dialog'
import { EmptyState } from '../parts/EmptyState'
import { HeaderActionMenu } from '../parts/HeaderActionMenu'
import { IconButton } from '../parts/IconButton'
import { Notice } from '../parts/Notice'
import { Picture } from '../parts/Picture'
import { ProgressBar } from '../parts/ProgressBar'
import { Row } from '../parts/Row'
import { Screen } from '../parts/Screen'
import { Segments } from '../parts/Segments'
import { Select } from '../parts/Select'
import { Slider } from '../parts/Slider'
import { Spinner } from '../parts/Spinner'
import { Switch } from '../parts/Switch'
import { Tabs } from '../parts/Tabs'
import { Tag } from '../parts/Tag'
import { TextField } from '../parts/TextField'
import { TooltipLayer } from '../parts/TooltipLayer'
import { appStore } from '../appStore'
import { Toaster } from '../parts/Toaster'
import { UserAvatar } from '../account/UserAvatar'
import { SampleArt } from './SampleArt'
import { SampleCollage } from './SampleCollage'
import styles from './Samples.module.css'

export interface SamplePicture {
  src: string
  title: string
  aspect: number
}

interface Work {
  id: string
  title: string
  width: number
  height: number
}

/**
 * The options in the page's address, for example "samples/?art=http://127.0.0.1:4000&tiles=2000". `art` is the address
 * of a simulated art server, which `simulators/main.ts` prints.
 */
const address = new URLSearchParams(location.search)
const art = address.get('art') ?? ''

/** These samples send pictures, so they are loaded only if the page has a host. */
const SampleSends = lazy(async () => ({ default: (await import('./SampleSends')).SampleSends }))
const SampleCrops = lazy(async () => ({ default: (await import('./SampleCrops')).SampleCrops }))

async function loadPictures(): Promise<SamplePicture[]> {
  const works = (await (await fetch(`${art}/works`)).json()) as Work[]
  return works.map(({ id, title, width, height }) => ({
    src: `${art}/works/${id}.jpg?h=480`,
    title,
    aspect: width / height,
  }))
}

/** Shows components of the window on one page, to try them out with real pictures. */
export function Samples() {
  const [pictures, setPictures] = useState<SamplePicture[]>([])
  useEffect(() => {
    loadPictures().then(setPictures, (error: unknown) => console.error('No art:', error))
  }, [])

  return (
    <main className={joinClassNames('main-content', styles.page)}>
      <StoreProvider store={appStore}>
        <Screen
          narrow
          title="Samples"
          subtitle="Every small component, with real pictures"
          actions={<UserAvatar onClick={() => {}} />}
        >
          <Buttons />
          <Settings />
          <Lists />
          <Fields />
          <Dialogs pictures={pictures} />
          <Pictures pictures={pictures} />
          {window.hostValues && (
            <Suspense>
              <Sample title="Pictures to send">
                <SampleSends pictures={pictures} />
              </Sample>
              <Sample title="Pictures to frame">
                <SampleCrops pictures={pictures} />
              </Sample>
            </Suspense>
          )}
          <Sample title="A collage">
            <SampleCollage pictures={pictures} />
          </Sample>
          <Waiting />
        </Screen>
        <SampleArt pictures={pictures} size={Number(address.get('tiles') ?? 5000)} />
      </StoreProvider>
      <Toaster />
      <TooltipLayer />
    </main>
  )
}

function Sample({ title, children }: { title: string; children: ReactNode }) {
  return (
    <section className={styles.sample}>
      <h2>{title}</h2>
      {children}
    </section>
  )
}

function Buttons() {
  const [busy, setBusy] = useState(false)
  return (
    <Sample title="Buttons and marks">
      <div className={styles.line}>
        <Button variant="primary" icon={<Upload />}>
          Upload
        </Button>
        <Button icon={<Images />}>Add to collection</Button>
        <Button variant="quiet">Not now</Button>
        <Button variant="danger">Delete</Button>
        <Button busy={busy} onClick={() => setBusy(true)}>
          {busy ? 'Sending…' : 'Send'}
        </Button>
        <Button disabled>Select Folder</Button>
        <Button small>Clear Cache</Button>
        <BackButton onClick={() => {}} />
        <IconButton label="Rename" icon={<Pencil />} />
        <IconButton label="Delete" icon={<Trash2 />} small />
      </div>
      <div className={styles.line}>
        <Tag tone="on" dot>
          Connected
        </Tag>
        <Tag tone="pending" dot>
          Allow on TV
        </Tag>
        <Tag dot>Offline</Tag>
        <Tag tone="success">On the TV</Tag>
        <Tag tone="danger">Deleted from your account</Tag>
        <Tag>4K</Tag>
      </div>
      <div className={styles.fields}>
        <Notice>A confirmation link will be sent to your new email.</Notice>
        <Notice tone="danger">Invalid login credentials</Notice>
      </div>
    </Sample>
  )
}

function Settings() {
  const [orientation, setOrientation] = useState<'landscape' | 'portrait'>('landscape')
  const [reconnect, setReconnect] = useState(true)
  const [brightness, setBrightness] = useState(40)
  const [collection, setCollection] = useState('evening')
  return (
    <Sample title="Rows on a card">
      <Card title="Display">
        <Row title="Orientation" description="Set the display orientation for image cropping">
          <Segments
            value={orientation}
            onChange={setOrientation}
            options={[
              { value: 'landscape', label: 'Landscape', icon: <RectangleHorizontal /> },
              { value: 'portrait', label: 'Portrait', icon: <RectangleVertical /> },
            ]}
          />
        </Row>
        <Row
          title="Auto-Reconnect"
          description="Automatically reconnect to your primary TV when the app starts"
        >
          <Switch checked={reconnect} onChange={setReconnect} />
        </Row>
        <Row title="Start Hidden">
          <Switch checked={false} onChange={() => {}} disabled />
        </Row>
        <Row title="Brightness">
          <Slider
            value={brightness}
            min={0}
            max={100}
            onChange={setBrightness}
            format={(value) => `${value} %`}
          />
        </Row>
        <Row title="Collection" icon={<Images />}>
          <Select
            value={collection}
            onChange={setCollection}
            options={[
              { value: 'evening', label: 'Evening light' },
              { value: 'sea', label: 'By the sea' },
            ]}
          />
        </Row>
        <Row title="Thumbnail Cache" description="1.5 MB of cached thumbnails">
          <Button small>Clear Cache</Button>
        </Row>
        <ActionRow title="Change Password" icon={<Pencil />} />
      </Card>
    </Sample>
  )
}

function Lists() {
  const [range, setRange] = useState<'week' | 'month'>('week')
  return (
    <Sample title="Tabs">
      <Tabs
        label="Time range"
        value={range}
        onChange={setRange}
        options={[
          { value: 'week', label: 'Week' },
          { value: 'month', label: 'Month' },
        ]}
      />
    </Sample>
  )
}

function Fields() {
  const [name, setName] = useState('Living room')
  const [email, setEmail] = useState('anna@')
  const [search, setSearch] = useState('sea')
  const [text, setText] = useState('')
  return (
    <Sample title="Fields">
      <div className={styles.fields}>
        <TextField label="Name" value={name} onChange={setName} hint="Shown in the sidebar" />
        <TextField
          label="Email"
          type="email"
          value={email}
          onChange={setEmail}
          error="Enter a whole email address."
        />
        <TextField
          label="Search"
          hideLabel
          type="search"
          icon={<Search />}
          placeholder="Search art, artists and collections"
          value={search}
          onChange={setSearch}
          trailing={search && <IconButton small label="Clear" icon={<X />} onClick={() => setSearch('')} />}
        />
        <TextField
          label="Description"
          lines={3}
          value={text}
          onChange={setText}
          placeholder="What belongs in it?"
        />
      </div>
    </Sample>
  )
}

function Dialogs({ pictures }: { pictures: SamplePicture[] }) {
  const [open, setOpen] = useState<'send' | 'delete' | null>(null)
  const [sorted, setSorted] = useState(true)
  const close = () => setOpen(null)
  const picture = pictures[4]
  return (
    <Sample title="Dialogs, menus and toasts">
      <div className={styles.line}>
        <Button onClick={() => setOpen('send')}>Open a dialog</Button>
        <Button onClick={() => setOpen('delete')}>Ask a question</Button>
        <HeaderActionMenu
          triggerMode="selection"
          count={3}
          triggerTooltip="Actions for the selected pictures"
          items={[
            {
              key: 'send',
              label: 'Send to TV',
              icon: <Monitor />,
              onClick: () => toast.success('Sent to Living room'),
            },
            {
              key: 'collect',
              label: 'Add to Collection',
              icon: <Images />,
              onClick: () => toast('Added 3 pictures'),
            },
            { key: 'share', label: 'Share', icon: <Upload />, disabled: true, onClick: () => {} },
            {
              key: 'sort',
              label: 'Newest First',
              checked: sorted,
              separatorBefore: true,
              onClick: () => setSorted(!sorted),
            },
            {
              key: 'delete',
              label: 'Delete',
              icon: <Trash2 />,
              danger: true,
              separatorBefore: true,
              onClick: () => setOpen('delete'),
            },
          ]}
        />
        <HeaderActionMenu
          badge={2}
          triggerTooltip="View options"
          items={[{ key: 'fail', label: 'Fail', onClick: () => Promise.reject(new Error('As asked')) }]}
        />
      </div>
      <Dialog
        isOpen={open === 'send'}
        title="Send to Living room"
        onClose={close}
        actions={
          <>
            <Button onClick={close}>Cancel</Button>
            <Button variant="primary" onClick={close}>
              Send
            </Button>
          </>
        }
      >
        <Picture src={picture?.src} alt={picture?.title ?? ''} aspect={16 / 9} eager />
      </Dialog>
      <ConfirmModal
        isOpen={open === 'delete'}
        title="Delete 3 pictures?"
        message="They are removed from your TV. Copies in your collections stay."
        confirmLabel="Delete"
        confirmVariant="danger"
        onConfirm={close}
        onCancel={close}
      />
    </Sample>
  )
}

function Pictures({ pictures }: { pictures: SamplePicture[] }) {
  return (
    <Sample title="Pictures">
      <div className={styles.pictures}>
        {pictures.slice(0, 12).map(({ src, title }) => (
          <Picture key={src} src={src} alt={title} aspect={16 / 9} />
        ))}
        <Picture src={null} alt="Nothing yet" aspect={16 / 9} />
        <Picture src="/missing.jpg" alt="A lost picture" aspect={16 / 9} />
        <Picture src={pictures[9]?.src} alt="Whole picture" aspect={1} fit="contain" />
      </div>
    </Sample>
  )
}

function Waiting() {
  return (
    <Sample title="Waiting, and nothing yet">
      <div className={styles.line}>
        <Spinner label="Loading" size={24} />
        <ProgressBar label="Sending" fraction={0.4} className={styles.progress} />
        <ProgressBar label="Connecting" fraction={null} className={styles.progress} />
      </div>
      <EmptyState
        icon={<Frame />}
        title="No TVs yet"
        action={
          <Button variant="primary" icon={<Monitor />}>
            Add a TV
          </Button>
        }
      >
        Turn your Frame on and add it here. Its art then appears on this screen.
      </EmptyState>
    </Sample>
  )
}
