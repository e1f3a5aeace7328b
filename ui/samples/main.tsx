import { createRoot } from 'react-dom/client'
import { createFakeBridge } from '../../shared/bridge/fake'
import { installBridge } from '../bridge'
import '../parts/base.css'
import { Samples } from './Samples'

// Without a host behind it, the page still shows what asks one now and then.
if (!window.hostValues) installBridge(createFakeBridge().bridge)
createRoot(document.getElementById('root')!).render(<Samples />)
