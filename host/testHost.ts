import { ScriptedDesktop } from '../platform/scripted/desktop'
import type { Script } from '../platform/scripted/desktop'
import type { Lan } from '../platform/lan'
import { readConfiguration } from './configuration'
import type { Configuration } from './configuration'
import { createHost } from './host'
import type { HostOptions } from './host'
import { testFolder } from './storage/testFolder'

// Each test host listens for the end of the process. This turns off Node's warning about too many listeners.
process.setMaxListeners(0)

/** A network without any device. */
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

/** Options for a host in a test: a scripted desktop with new folders, and no home network. */
export function scriptedHostOptions(
  script: Partial<Script> = {},
  configuration: Partial<Configuration> = {},
): ScriptedHostOptions {
  return {
    desktop: new ScriptedDesktop({ root: testFolder(), ...script }),
    lan: noNetwork,
    // Nothing listens at this address, so that no test can reach a real account server.
    configuration: { ...readConfiguration({ API_BASE_URL: 'http://127.0.0.1:9' }), ...configuration },
    argv: [],
    worksOnPicturesItself: true,
  }
}

/** Creates a host whose services can be used at once, without the steps of a real start. */
export function createTestHost(script?: Partial<Script>, configuration?: Partial<Configuration>) {
  const options = scriptedHostOptions(script, configuration)
  const host = createHost(options)
  host.storage.openForWriting()
  return { ...host, desktop: options.desktop }
}
