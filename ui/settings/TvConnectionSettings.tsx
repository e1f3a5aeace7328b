import { useState } from 'react'
import toast from 'react-hot-toast'
import { hostBridge } from '../bridge'
import { tvKeyOf } from '../../shared/tvKeys'
import { tvNameOf } from '../../shared/tvName'
import { Button } from '../parts/Button'
import { Card } from '../parts/Card'
import { Row } from '../parts/Row'
import { Switch } from '../parts/Switch'
import { useStoreActions, useStoreState } from '../appStore'
import { AddTvModal } from '../tv/adding/AddTvModal'

/** Also lets the user add a TV, because several messages say that this is possible in Settings. */
export function TvConnectionSettings() {
  const isOn = useStoreState((state) => state.autoReconnectEnabled.value)
  const setOn = useStoreActions((actions) => actions.autoReconnectEnabled.set)
  const primaryKey = useStoreState((state) => state.primaryTvKey.value)
  const tvs = useStoreState((state) => state.tvManagement.selectedTVs)
  const [isAdding, setAdding] = useState(false)
  const primary = primaryKey ? tvs.find((tv) => tvKeyOf(tv) === primaryKey) : undefined

  const toggle = async () => {
    setOn(!isOn)
    try {
      await hostBridge.settings.updateTvPreferences({ autoReconnectEnabled: !isOn })
    } catch (error) {
      console.error('Failed to persist auto-reconnect preference:', error)
      setOn(isOn)
      toast.error('Failed to save auto-reconnect preference')
    }
  }

  return (
    <Card title="TV Connection">
      <Row title="My TVs" description={tvs.map(tvNameOf).join(', ') || 'No TVs yet'}>
        <Button small onClick={() => setAdding(true)}>
          Add TV
        </Button>
      </Row>
      <Row
        title="Auto-Reconnect"
        description={
          <>
            Automatically reconnect to your primary TV when the app starts
            {primary && ` (${tvNameOf(primary)})`}
            {!primaryKey && (
              <>
                <br />
                Set a primary TV by clicking the star icon next to a TV in the sidebar
              </>
            )}
          </>
        }
      >
        <Switch checked={isOn} disabled={!primaryKey} onChange={toggle} />
      </Row>
      <AddTvModal isOpen={isAdding} onClose={() => setAdding(false)} />
    </Card>
  )
}
