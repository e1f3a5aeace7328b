/** Types for the installation and for problem reports. */

export interface InstallationInfo {
  installationId: string
  appVersion: string
  platform: string
  distributionChannel: 'mas' | 'windows-store' | 'development' | 'direct'
  releaseChannel: string
}

export interface IdentifyRequest {
  authToken?: string | null
  eventType?: string
}

export interface ReportRequest {
  email?: string | null
  autoReconnect?: boolean
}

export type ReportResult = { success: true; reportId: string | null } | { success: false; error: string }
