import { MainLayout } from './MainLayout'

export function AppRoot() {
  return <MainLayout />
}
