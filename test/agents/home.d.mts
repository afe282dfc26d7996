/** Answers the environment in which the agents, and whatever starts them, find this folder and the service. */
export function makeHome(home: string, programs: string, url: string): Record<string, string>;
