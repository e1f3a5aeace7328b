import { ScriptedDesktop } from '../platform/scripted/desktop'
import type { Script } from '../platform/scripted/desktop'
import type { Lan } from '../platform/lan'
import { readConfiguration } from './configuration'
import type { Configuration } from './configuration'
import { createHost } from './host'
import type { HostOptions } from './host'
import { testFolder } from './storage/testFolder'

// Each host saves its last breadcrumbs when the process ends.
process.setMaxListeners(0)

/** Leads nowhere. */
const noNetwork: Lan = {
  kind: 'simulated',
  interfaces: () => [],
  tcp: () => null,
  openUdp: () => Promise.reject(new Error('There is no network here')),
  arp: () => Promise.reject(new Error('There is no network here')),
}

export interface ScriptedHostOptions extends HostOptions {
  desktop: ScriptedDesktop
}

/** What a test starts a host on: a scripted desktop with new folders, and no home network. */
export function scriptedHostOptions(
  script: Partial<Script> = {},
  configuration: Partial<Configuration> = {},
): ScriptedHostOptions {
  return {
    desktop: new ScriptedDesktop({ root: testFolder(), ...script }),
    lan: noNetwork,
    // Nothing listens there: no test may ask a server that isn't on this machine.
    configuration: { ...readConfiguration({ API_BASE_URL: 'http://127.0.0.1:9' }), ...configuration },
    argv: [],
  }
}

/** A host that can be asked right away, without its start. */
export function createTestHost(script?: Partial<Script>, configuration?: Partial<Configuration>) {
  const options = scriptedHostOptions(script, configuration)
  const host = createHost(options)
  host.storage.open()
  return { ...host, desktop: options.desktop }
}
