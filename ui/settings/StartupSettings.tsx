import { useState } from 'react'
import toast from 'react-hot-toast'
import type { StartupPreferences } from '../../shared/bridge/settings'
import { hostBridge } from '../bridge'
import { Card } from '../parts/Card'
import { Row } from '../parts/Row'
import { Switch } from '../parts/Switch'

const withDefaults = (answer: Partial<StartupPreferences>): StartupPreferences => ({
  launchAtLogin: Boolean(answer.launchAtLogin),
  startHidden: answer.startHidden !== false,
})

export async function readStartupPreferencesOrDefaults(): Promise<StartupPreferences> {
  try {
    return withDefaults(await hostBridge.startup.getSettings())
  } catch (error) {
    console.error('Failed to load startup settings:', error)
    return withDefaults({})
  }
}

export function StartupSettings({ initial }: { initial: StartupPreferences }) {
  const [startup, setStartup] = useState(initial)
  const [saving, setSaving] = useState<keyof StartupPreferences | null>(null)

  const showAndSave = async (key: keyof StartupPreferences, value: boolean) => {
    setStartup({ ...startup, [key]: value })
    setSaving(key)
    try {
      setStartup(withDefaults(await hostBridge.startup.updateSettings({ [key]: value })))
      toast.success('Startup preference updated')
    } catch (error) {
      console.error('Failed to update startup preference:', error)
      toast.error('Failed to update startup preference')
      setStartup(await readStartupPreferencesOrDefaults())
    }
    setSaving(null)
  }

  const switchFor = (key: keyof StartupPreferences) => (
    <Switch checked={startup[key]} disabled={saving === key} onChange={(value) => showAndSave(key, value)} />
  )
  return (
    <Card title="Startup">
      <Row
        title="Launch at Login"
        description="Start Orvella automatically when you sign in so schedules can run after a reboot."
      >
        {switchFor('launchAtLogin')}
      </Row>
      <Row
        title="Start Hidden"
        description="When launched at login, open in the tray without showing the main window first."
      >
        {switchFor('startHidden')}
      </Row>
    </Card>
  )
}
