import type { LucideIcon } from 'lucide-react'
import { SCENE_ACTION, SEQUENCE_ACTION } from '../../../shared/automationActions'
import { actionLook, generalLook } from '../../automations/actionLook'

/** Scenes and sequences concern more than this TV, so they get no icon of their own beside its art. */
export const automationActionIcon = (type: string): LucideIcon =>
  type === SCENE_ACTION || type === SEQUENCE_ACTION ? generalLook.icon : actionLook({ type }).icon
