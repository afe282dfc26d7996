/** Whether this computer runs Windows. */
export const onWindows = (): boolean => document.body.dataset.platform === 'win32';
