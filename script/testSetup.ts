import { stayOnThisMachine } from '../platform/lan/thisMachine'
import { patienceMs } from './patience'

stayOnThisMachine()

// Its own second is too short for a busy machine.
if (typeof document !== 'undefined') {
  const { configure } = await import('@testing-library/react')
  configure({ asyncUtilTimeout: patienceMs })
}
