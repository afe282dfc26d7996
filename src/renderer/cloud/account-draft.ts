// What a person has chosen in the account's sheet so far.

import type { CloudAccount, CloudAccountInput, CloudAuth, CloudProject } from '../../shared/cloud.ts';
import { isAws, splitRole } from '../../shared/cloud-rules.ts';
import { t } from '../base/i18n.ts';

/** None, one that is there, or a new one whose name is typed. */
export type GroupChoice = { kind: 'none' } | { kind: 'existing'; name: string } | { kind: 'new' };

/** What stands in the text fields. */
export interface Typed {
  readonly name: string;
  readonly groupName: string;
  readonly region: string;
  readonly ssoStartUrl: string;
  readonly ssoRegion: string;
  readonly accessKeyId: string;
}

const HOURS = {
  gcloud: [8, 12, 16, 24, 168],
  login: [1, 2, 4, 8, 12],
  aws: [1, 4, 8, 12, 24, 168, 720],
};

export const WARNINGS = [15, 30, 60];

export class AccountDraft {
  /** null until the account is saved for the first time. */
  id: string | null = null;
  group: GroupChoice = { kind: 'none' };
  provider: 'gcloud' | 'aws' = 'gcloud';
  auth: CloudAuth = 'sso';
  mode: 'ask' | 'read' = 'ask';
  /** 0: the engine finds out. */
  sessionHours = 0;
  warnMinutes = 30;
  project = '';
  applicationDefault = true;

  constructor(account: CloudAccount | null) {
    if (!account) return;
    this.id = account.id;
    if (account.group) this.group = { kind: 'existing', name: account.group };
    this.provider = isAws(account) ? 'aws' : 'gcloud';
    this.auth = account.aws?.auth ?? 'sso';
    this.mode = account.access.mode === 'read' ? 'read' : 'ask';
    this.sessionHours = account.sessionLearned ? 0 : (account.sessionHours ?? 0);
    this.warnMinutes = account.warnMinutes;
    this.project = account.project ?? '';
    this.applicationDefault = account.applicationDefault;
  }

  get isAws(): boolean {
    return this.provider === 'aws';
  }

  get usesKey(): boolean {
    return this.isAws && this.auth === 'accessKey';
  }

  get hours(): readonly number[] {
    if (!this.isAws) return HOURS.gcloud;
    return this.auth === 'login' ? HOURS.login : HOURS.aws;
  }

  /** `withProvider`: the engine knows more than one. */
  input(typed: Typed, withProvider: boolean): CloudAccountInput {
    const { group, isAws: aws } = this;
    const groupName = group.kind === 'existing' ? group.name : group.kind === 'new' ? typed.groupName.trim() : '';
    return {
      ...(this.id !== null && { id: this.id }),
      name: typed.name.trim(),
      group: groupName || null,
      project: this.project.trim(),
      region: typed.region.trim(),
      mode: this.mode,
      sessionHours: this.sessionHours,
      warnMinutes: this.warnMinutes,
      applicationDefault: !aws && this.applicationDefault,
      ...(withProvider && { provider: this.provider }),
      ...(aws && {
        aws: {
          auth: this.auth,
          ssoStartUrl: typed.ssoStartUrl.trim(),
          ssoRegion: typed.ssoRegion.trim(),
          accessKeyId: typed.accessKeyId.trim(),
        },
      }),
    };
  }
}

export function hoursText(hours: number): string {
  if (hours === 1) return t('1 hora');
  if (hours === 168) return t('7 dias');
  return hours === 720 ? t('30 dias') : t('%lld horas', hours);
}

/** The AWS account and the role of a project. */
export function roleTitle({ id, name, group }: CloudProject): string {
  const parts = splitRole(id);
  return parts ? `${group?.split(' · ')[0] ?? parts.account} · ${parts.account} / ${parts.role}` : name;
}
