/*
 * Shows a summary of the choices made during onboarding and ends it. The rows are computed from
 * the store in each render, so they reflect what the earlier steps saved. The last button asks the
 * host to finish, and a failure returns the step to a usable state with a message.
 */
import { useState } from 'react'
import { Folder, RectangleHorizontal, RectangleVertical, Tv, UserRound } from 'lucide-react'
import toast from 'react-hot-toast'
import { displayNameOrEmailPrefix } from '../account/displayName'
import { hostBridge } from '../bridge'
import { Button } from '../parts/Button'
import { nameTooltipAttributes } from '../parts/TooltipLayer'
import { shortenHomePath } from '../window/computer'
import { useStoreState } from '../appStore'
import { markWhatsNewSeen } from '../updates/releases'
import { emailSignIn } from '../window/account/emailSignInWanted'
import { toUserMessage } from '../window/toUserMessage'
import { Step, type StepProps } from './Step'
import { orientationAndResolution, tvCountAndNames } from './summary'
import styles from './Steps.module.css'

/**
 * Takes no `onNext`, because this step ends through the host and not by moving to another step.
 */
export function FinishStep({ onBack }: StepProps) {
  const orientation = useStoreState((state) => state.orientationMode.value)
  const folder = useStoreState((state) => state.saveFolderPath.value)
  const tvs = useStoreState((state) => state.tvManagement.selectedTVs)
  const user = useStoreState((state) => state.auth.user)
  const [isFinishing, setFinishing] = useState(false)

  /**
   * Tells the host that onboarding is complete. The host then opens the main window, or reloads it if onboarding runs
   * there.
   */
  const finish = async () => {
    // Disables "Back" and makes the other button busy, so the request can't be sent twice.
    setFinishing(true)
    // Hides the "What's New" card, which means nothing to a new user.
    markWhatsNewSeen()
    // The mark above is set first, because the host may reload this window and code after the call
    // might not run.
    try {
      await hostBridge.window.finishOnboarding()
    } catch (error) {
      console.error('Failed to finish onboarding:', error)
      toast.error(toUserMessage(error, 'Orvella could not finish setup. Please try again.'))
      // Reset only on failure. After success the button stays busy until the window is replaced or
      // reloaded, so it can't be clicked in between.
      setFinishing(false)
    }
  }

  // Each name is also the React key of its row, so names must be unique. The account row falls
  // back to "Sign in next" if the user picked email in the sign-in step, since that sign-in is
  // still to come.
  const rows = [
    {
      name: 'Orientation',
      value: orientationAndResolution(orientation),
      icon: orientation === 'landscape' ? <RectangleHorizontal /> : <RectangleVertical />,
    },
    { name: 'Downloads', value: folder ? shortenHomePath(folder) : 'Default', icon: <Folder /> },
    { name: 'TVs', value: tvCountAndNames(tvs), icon: <Tv /> },
    {
      name: 'Account',
      value: displayNameOrEmailPrefix(user, emailSignIn.isWanted() ? 'Sign in next' : 'Not signed in'),
      icon: <UserRound />,
    },
  ]
  return (
    <Step
      title="You're All Set!"
      text="Change anything later in Settings."
      actions={
        <>
          <Button disabled={isFinishing} onClick={onBack}>
            Back
          </Button>
          <Button variant="primary" autoFocus busy={isFinishing} onClick={finish}>
            {isFinishing ? 'Starting...' : 'Get Started'}
          </Button>
        </>
      }
    >
      <dl className={styles.summary}>
        {rows.map(({ name, value, icon }) => (
          <div key={name}>
            {icon}
            <dt>{name}</dt>
            <dd {...nameTooltipAttributes(value)}>{value}</dd>
          </div>
        ))}
      </dl>
    </Step>
  )
}
