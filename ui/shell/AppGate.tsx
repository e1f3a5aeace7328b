import { Suspense, useEffect } from 'react'
import toast from 'react-hot-toast'
import { SendCardsCorner } from '../send/sending/cards/SendCardsCorner'
import { lazyScreen } from './AppRoutes'
import { MainLayout } from './MainLayout'
import { useStoreActions, useStoreState } from '../appStore'
import { useClearSaveFolderIfHidden } from './useClearSaveFolderIfHidden'

const Onboarding = lazyScreen(() => import('../onboarding/Onboarding'), 'Onboarding')

/**
 * Shows the main layout if the setup is complete, and onboarding otherwise. If the save folder or the orientation is
 * missing, onboarding starts again.
 */
export function AppGate() {
  const isOnboarded = useStoreState((state) => state.onboarding.completed)
  const orientation = useStoreState((state) => state.orientationMode.value)
  const resetOnboarding = useStoreActions((actions) => actions.onboarding.reset)
  const saveFolder = useClearSaveFolderIfHidden()
  const isValid = ['landscape', 'portrait'].includes(orientation) && saveFolder === 'fine'

  useEffect(() => {
    if (!isOnboarded || isValid) return
    resetOnboarding().catch((error: unknown) =>
      console.error('Failed to reset invalid onboarding state:', error),
    )
    if (saveFolder !== 'cleared') toast.error('Setup was incomplete, so Orvella restarted onboarding.')
  }, [isOnboarded, isValid, saveFolder, resetOnboarding])

  if (!isOnboarded || !isValid) {
    return (
      <Suspense>
        <Onboarding />
      </Suspense>
    )
  }
  return (
    <>
      <MainLayout />
      <SendCardsCorner />
    </>
  )
}
