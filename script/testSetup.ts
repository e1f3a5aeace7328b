import { format } from 'node:util'
import { beforeEach } from 'vitest'
import { allowOnlyLoopbackTcpConnections } from '../platform/lan/loopbackOnly'

allowOnlyLoopbackTcpConnections()

/** What the running test has logged. Only failed tests print it, because many tests cause failures on purpose. */
let logged: string[] = []
for (const level of ['debug', 'log', 'info', 'warn', 'error'] as const)
  console[level] = (...parts: unknown[]) => void logged.push(format(...parts))
beforeEach(({ onTestFailed, task }) => {
  logged = []
  onTestFailed(() => void process.stderr.write(['', `Logs of "${task.name}":`, ...logged, ''].join('\n')))
})

// By default, Testing Library waits only one second for a change of the page, which is too short on a busy machine.
// These pages have a fake host, so 30 seconds are always enough. A test that waits in vain then fails long before its
// own time limit.
if (typeof document !== 'undefined') {
  const { configure } = await import('@testing-library/react')
  configure({ asyncUtilTimeout: 30_000 })

  // Connects the page to a fake host. Tests that need certain answers install their own fake host.
  const { createFakeBridge } = await import('../shared/bridge/fake')
  const { installTestBridge } = await import('../ui/bridge')
  installTestBridge(createFakeBridge().bridge)
}
