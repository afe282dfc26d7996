// Two copies of the app can live side by side on one machine. Everything that keeps them apart is named here.

export type Variant = 'standard' | 'dev';

export interface VariantNames {
  /** Shown in windows, the tray and texts. */
  product: string;
  /** Names this copy in the system's keyring. */
  appId: string;
  /** The user-data folder's name under the system's application-data folder. */
  userData: string;
  /** Folder of the engine's socket and of previews on Linux. */
  unixFolder: string;
  windowsFolder: string;
  pipePrefix: string;
  macFolder: string;
  /** `KEST_ENVIRONMENT` for an engine that this copy starts. */
  engineEnvironment: string | null;
  updates: boolean;
}

const APP_ID = 'app.kestrun.desktop';

const NAMES: Readonly<Record<Variant, VariantNames>> = {
  standard: {
    product: 'Kestrun',
    appId: APP_ID,
    userData: 'Kestrun',
    unixFolder: 'kestrun-desktop',
    windowsFolder: 'Kestrun-Desktop',
    pipePrefix: 'kestrun-desktop',
    macFolder: 'Kestrun-Desktop',
    engineEnvironment: null,
    updates: true,
  },
  dev: {
    product: 'Kestrun DEV',
    appId: `${APP_ID}.dev`,
    userData: 'Kestrun DEV',
    unixFolder: 'kestrun-desktop-dev',
    windowsFolder: 'Kestrun-Desktop-DEV',
    pipePrefix: 'kestrun-desktop-dev',
    macFolder: 'Kestrun-Desktop DEV',
    engineEnvironment: 'dev',
    updates: false,
  },
};

export function variantNames(variant: Variant): VariantNames {
  return NAMES[variant];
}
