import type { LucideIcon } from 'lucide-react'
import { SCENE_ACTION, SEQUENCE_ACTION } from '../../../shared/automations/automationActions'
import { actionLook, generalLook } from '../../automations/actionLook'

/**
 * The icon of an automation. Automations that show a scene or have several steps can concern several TVs, so they all
 * get the same general icon.
 */
export const automationIconInInspector = (type: string): LucideIcon =>
  type === SCENE_ACTION || type === SEQUENCE_ACTION ? generalLook.icon : actionLook({ type }).icon
