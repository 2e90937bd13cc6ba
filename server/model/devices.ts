export interface DeviceRecord {
  id: string;
  /** The device's own stable name for itself, sent with everything it does. */
  identifier: string;
  type: string;
  name: string;
  hardwareId?: string;
  platform: string;
  appVersion: string;
  systemInfo: unknown;
  active: boolean;
  lastHeartbeat: string;
  createdAt: string;
}
