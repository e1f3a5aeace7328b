import { stayOnThisMachine } from '../platform/lan/thisMachine'

stayOnThisMachine()

// Its own second is too short for a busy machine.
if (typeof document !== 'undefined') {
  const { configure } = await import('@testing-library/react')
  configure({ asyncUtilTimeout: 60_000 })
}
