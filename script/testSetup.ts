import { allowOnlyLoopbackConnections } from '../platform/lan/loopbackOnly'
import { stepTimeoutMs } from './stepTimeout'

allowOnlyLoopbackConnections()

// By default, Testing Library waits only one second for a change of the page, which is too short on a busy machine.
if (typeof document !== 'undefined') {
  const { configure } = await import('@testing-library/react')
  configure({ asyncUtilTimeout: stepTimeoutMs })
}
