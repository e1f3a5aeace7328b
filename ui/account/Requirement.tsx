import { Check, Circle, X } from 'lucide-react'
import { joinClassNames } from '../parts/joinClassNames'
import styles from './Requirement.module.css'

interface RequirementProps {
  isMet: boolean
  /** If true, an unmet requirement isn't shown as an error, because the user may still be typing. */
  isPending?: boolean
  children: string
}

export function Requirement({ isMet, isPending, children }: RequirementProps) {
  return (
    <li className={joinClassNames(styles.requirement, isMet ? styles.met : !isPending && styles.missed)}>
      {isMet ? (
        <Check role="img" aria-label="Met:" />
      ) : isPending ? (
        <Circle aria-hidden />
      ) : (
        <X role="img" aria-label="Not met:" />
      )}
      {children}
    </li>
  )
}
