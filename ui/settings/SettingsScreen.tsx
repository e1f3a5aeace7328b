import { useEffect, useState } from 'react'
import type { AssistantStatus } from '../../shared/bridge/assistant'
import type { StartupPreferences } from '../../shared/bridge/settings'
import { AiAgentsSettings } from '../assistant/AiAgentsSettings'
import { hostBridge } from '../bridge'
import { Card } from '../parts/Card'
import { Screen } from '../parts/Screen'
import { AboutSettings } from './AboutSettings'
import { PictureSettings } from './PictureSettings'
import { readStartupPreferencesOrDefaults, StartupSettings } from './StartupSettings'
import { readCacheSizeOrZero, StorageSettings } from './StorageSettings'
import { SupportSettings } from './SupportSettings'
import { TvConnectionSettings } from './TvConnectionSettings'
import { UpdateSettings } from './UpdateSettings'
import styles from './SettingsScreen.module.css'

interface Answers {
  assistant: AssistantStatus | null
  startup: StartupPreferences
  cacheSize: number
}

/** Shows the settings only after all answers of the host have arrived, so that no row moves when an answer arrives. */
export function SettingsScreen() {
  const [answers, setAnswers] = useState<Answers | null>(null)

  useEffect(() => {
    let isCurrent = true
    const readAssistant = () => hostBridge.assistant.getStatus().catch(() => null)
    void Promise.all([readAssistant(), readStartupPreferencesOrDefaults(), readCacheSizeOrZero()]).then(
      ([assistant, startup, cacheSize]) => isCurrent && setAnswers({ assistant, startup, cacheSize }),
    )
    return () => {
      isCurrent = false
    }
  }, [])

  return (
    <Screen narrow title="Settings">
      {answers && (
        <div className={styles.sections}>
          <Card title="Display">
            <PictureSettings card="Display" />
          </Card>
          <TvConnectionSettings />
          <AiAgentsSettings initialStatus={answers.assistant} />
          <StartupSettings initial={answers.startup} />
          <StorageSettings initialCacheSize={answers.cacheSize} />
          {!hostBridge.isStoreBuild && <UpdateSettings />}
          <AboutSettings />
          <SupportSettings />
        </div>
      )}
    </Screen>
  )
}
