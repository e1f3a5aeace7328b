import type { Host } from '../host'
import type { Handlers } from './registry'

export const installationHandlers = ({ installation }: Host): Handlers => ({
  'installation.getInfo': () => installation.getInfo(),
  'installation.identify': (_context, request) => installation.identify(request),
})
