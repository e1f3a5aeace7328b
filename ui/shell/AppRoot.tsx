import { StoreProvider } from 'easy-peasy'
import { TooltipLayer } from '../parts/TooltipLayer'
import { AppEffects } from './AppEffects'
import { AppGate } from './AppGate'
import { OrientationBodyClass } from './OrientationBodyClass'
import { appStore } from '../appStore'
import { Toaster } from '../parts/Toaster'

export function AppRoot() {
  return (
    <StoreProvider store={appStore}>
      <AppEffects />
      <OrientationBodyClass />
      <AppGate />
      <Toaster />
      <TooltipLayer />
    </StoreProvider>
  )
}
