import type { Announcement } from '../../shared/announcements.ts';

/** What this version tells people about, the latest last. It comes with the program: nobody is asked over the network. */
export const RELEASES: readonly Announcement[] = [];
