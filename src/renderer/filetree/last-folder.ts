import { machineKey, type Target } from '../../shared/target.ts';
import { remember, remembered } from '../base/remember.ts';

// The folder that the person last chose on each machine. The New terminal sheet keeps its folders in the same place.

const key = (target: Target) => `dir.${machineKey(target)}`;

export const lastFolder = (target: Target): string => remembered(key(target)) || '~';

export const rememberFolder = (target: Target, folder: string): void => remember(key(target), folder);
