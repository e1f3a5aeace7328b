import { RectangleHorizontal, RectangleVertical } from 'lucide-react'
import type { ReactNode } from 'react'
import type { PicturePreferences } from '../../shared/bridge/settings'
import { useStoreActions, useStoreState } from '../appStore'
import { Row } from '../parts/Row'
import { Segments } from '../parts/Segments'
import { Switch } from '../parts/Switch'

type CardName = 'Display' | 'Storage'

interface PictureSettingRow<Value> {
  /** The card of the Settings screen that contains the setting. */
  card: CardName
  title: string
  description: string
  control(setting: { value: Value; save(value: Value): void }): ReactNode
}

type PictureSettingRows = {
  readonly [Name in keyof PicturePreferences]: PictureSettingRow<PicturePreferences[Name]>
}

/** How the Settings screen shows each entry of `pictureSettings`. @internal */
export const pictureSettingRows: PictureSettingRows = {
  orientationMode: {
    card: 'Display',
    title: 'Orientation',
    description: 'Set the display orientation for image cropping',
    control: ({ value, save }) => (
      <Segments
        value={value}
        onChange={save}
        options={[
          { value: 'landscape', label: 'Landscape', icon: <RectangleHorizontal /> },
          { value: 'portrait', label: 'Portrait', icon: <RectangleVertical /> },
        ]}
      />
    ),
  },
  saveLocallyEnabled: {
    card: 'Storage',
    title: 'Save Art Locally',
    description:
      'Save an extra file copy to your computer when sending to TV. Collections still keep track of the image in the app.',
    control: ({ value, save }) => <Switch checked={value} onChange={save} />,
  },
}

/** The picture settings of one card. */
export function PictureSettings({ card }: { card: CardName }) {
  const names = Object.keys(pictureSettingRows) as (keyof PicturePreferences)[]
  return names
    .filter((name) => pictureSettingRows[name].card === card)
    .map((name) => <PictureSetting key={name} name={name} />)
}

function PictureSetting({ name }: { name: keyof PicturePreferences }) {
  const { title, description, control }: PictureSettingRow<unknown> = pictureSettingRows[name]
  const value = useStoreState((state) => state[name].value)
  const save = useStoreActions((actions) => actions[name].save)
  return (
    <Row title={title} description={description}>
      {control({ value, save })}
    </Row>
  )
}
