import { createFakeBridge } from '../../shared/bridge/fake'
import { installTestBridge } from '../bridge'

// If this page is open without a running Orvella, a fake host answers its requests. This module must be imported first,
// because the store asks the host as soon as it is loaded.
if (!window.hostValues) installTestBridge(createFakeBridge().bridge)
