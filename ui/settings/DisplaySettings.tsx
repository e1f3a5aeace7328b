import { RectangleHorizontal, RectangleVertical } from 'lucide-react'
import { Card } from '../parts/Card'
import { Row } from '../parts/Row'
import { Segments } from '../parts/Segments'
import { useStoreActions, useStoreState } from '../appStore'

export function DisplaySettings() {
  const orientation = useStoreState((state) => state.orientationMode.value)
  const setOrientation = useStoreActions((actions) => actions.orientationMode.save)
  return (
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
    </Card>
  )
}
