import { useState } from 'react'
import { Button } from '../parts/Button'
import { Card } from '../parts/Card'
import { Row } from '../parts/Row'
import { appVersion } from '../window/appVersion'
import { WhatsNewDialog } from '../updates/WhatsNewDialog'

export function AboutSettings() {
  const [isOpen, setOpen] = useState(false)
  return (
    <Card title="About">
      <Row
        title="What's New"
        description={`You're on Orvella ${appVersion}. See what changed in recent updates.`}
      >
        <Button small onClick={() => setOpen(true)}>
          View Release Notes
        </Button>
      </Row>
      <WhatsNewDialog isOpen={isOpen} onClose={() => setOpen(false)} />
    </Card>
  )
}
