import { stayOnThisMachine } from '../platform/lan/thisMachine'

stayOnThisMachine()
