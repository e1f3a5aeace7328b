import { createRoot } from 'react-dom/client'
import { createFakeBridge } from '../../shared/bridge/fake'
import { installTestBridge } from '../bridge'
import '../parts/base.css'
import { Samples } from './Samples'

// Some components send requests to the host. Without a host, a fake one answers them.
if (!window.hostValues) installTestBridge(createFakeBridge().bridge)
createRoot(document.getElementById('root')!).render(<Samples />)
