/*
 * Renders a welcome screen whose one button completes the first run. A click saves the Downloads
 * folder as the library's folder, copies the host's answer into the store and then asks the host
 * to finish. An error at one step skips the later ones and appears as a toast.
 */
import { useState } from 'react'
import { Sparkles } from 'lucide-react'
import toast from 'react-hot-toast'
import { hostBridge } from '../bridge'
import { Button } from '../parts/Button'
import { EmptyState } from '../parts/EmptyState'
import { useStoreActions } from './store/appStore'
import { toUserMessage } from './toUserMessage'

/** Keeps the place of the first-run steps: takes the usual choices and opens the main window. */
export function Onboarding() {
  const setFolder = useStoreActions((actions) => actions.saveFolderPath.set)
  const [busy, setBusy] = useState(false)

  const finish = async () => {
    setBusy(true)
    try {
      const { library } = await hostBridge.settings.updateLibraryPreferences({
        saveFolderPath: await hostBridge.file.getDownloadsPath(),
      })
      setFolder(library.saveFolderPath)
      await hostBridge.window.finishOnboarding()
    } catch (error) {
      toast.error(toUserMessage(error))
      // Reset only after a failure, so that the user can try again.
      setBusy(false)
    }
  }

  return (
    <EmptyState
      icon={<Sparkles />}
      title="Welcome!"
      action={
        <Button variant="primary" busy={busy} onClick={finish}>
          Use my Downloads folder and begin
        </Button>
      }
    >
      This screen isn&apos;t built yet.
    </EmptyState>
  )
}
