import { useState } from 'react'
import toast from 'react-hot-toast'
import type { Automation } from '../../shared/bridge/automations'
import { deletesAllPhotosOnTv, questionBeforeClearingTv } from '../../shared/automations/clearingTvs'
import { hostBridge } from '../bridge'
import { toUserMessage } from '../window/toUserMessage'

/**
 * Runs, pauses and deletes automations, asks the user first if something would be lost, and reports the result.
 * `reload` loads the list again after each change. `describeAction` says what an automation does.
 */
export function useAutomationActions(
  reload: () => Promise<void>,
  describeAction: (automation: Automation) => string,
) {
  const [runningIds, setRunningIds] = useState<readonly string[]>([])

  const runNow = async (automation: Automation) => {
    const { id, name } = automation
    const does = describeAction(automation)
    const question = questionBeforeClearingTv(name, does[0]!.toLowerCase() + does.slice(1))
    if (deletesAllPhotosOnTv(automation) && !(await hostBridge.dialog.confirm(question))) return
    const failure = 'Failed to run automation'
    // Messages with the same id replace each other. So the message about a failure replaces "Automation run started".
    const note = toast.success('Automation run started', { id: `run ${id}` })
    setRunningIds((ids) => [...ids, id])
    try {
      const result = await hostBridge.scheduler.runNow(id)
      if (result && 'skipped' in result && result.reason === 'already-running') {
        toast('This automation is already running', { id: note })
      }
    } catch (error) {
      console.error(`${failure}:`, error)
      toast.error(toUserMessage(error, failure), { id: note })
    }
    setRunningIds((ids) => ids.filter((one) => one !== id))
    await reload()
  }
  const toggle = async ({ id, enabled }: Automation) => {
    const done = enabled ? 'Automation paused' : 'Automation enabled'
    const change = () => hostBridge.scheduler.update(id, { enabled: !enabled })
    if (await runAndTellResult(change, done, 'Failed to update automation')) await reload()
  }
  const remove = async ({ id, name }: Automation) => {
    const isConfirmed = await hostBridge.dialog.confirm({
      type: 'question',
      title: 'Delete automation?',
      message: `Delete "${name}"?`,
      detail: 'This removes the automation and stops future runs.',
      buttons: ['Cancel', 'Delete'],
      defaultId: 1,
      cancelId: 0,
    })
    if (!isConfirmed) return
    const change = () => hostBridge.scheduler.delete(id)
    if (await runAndTellResult(change, 'Automation deleted', 'Failed to delete automation')) await reload()
  }
  return { runningIds, runNow, toggle, remove }
}

async function runAndTellResult(
  work: () => Promise<unknown>,
  done: string,
  failure: string,
): Promise<boolean> {
  try {
    await work()
    toast.success(done)
    return true
  } catch (error) {
    console.error(`${failure}:`, error)
    toast.error(toUserMessage(error, failure))
    return false
  }
}
