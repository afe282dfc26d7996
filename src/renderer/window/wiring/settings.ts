/*
 * Builds the object through which the settings panel reads and changes the window's state. Nearly
 * everything is a function, so the panel gets the current value at each call and not the one from
 * when the host was made. Sections whose feature is off answer undefined, and pages that live in
 * the extras also do so until those have arrived.
 */
import type { AgentAccount } from '../../../shared/agent-accounts.ts';
import { report } from '../../../shared/report.ts';
import type { TasksChoice } from '../../../shared/tasks-agent.ts';
import { agentLabel } from '../../agents/account-texts.ts';
import { has } from '../../base/features.ts';
import { machineChoices } from '../../machines/choices.ts';
import { chooseLanguage } from '../../settings/language.ts';
import type { SettingsHost } from '../../settings/panel.ts';
import type { WindowParts } from '../parts.ts';

/** What the settings may read and do. */
export function settingsHost(app: WindowParts): SettingsHost {
  const { accounts, engineSettings, preferences, servers, terminals, toasts, unsaved } = app;
  const openCard = ({ agent, id, name, target }: AgentAccount) =>
    terminals.create({ target, agent, title: `${agentLabel(agent)} · ${name}`, account: id, autoName: true });
  // Returns the extras if they are there. If not, it asks for them, answers undefined for now and
  // refreshes the settings once they arrive, so that the page is then read again. Energy, voice
  // and updates all depend on this second pass.
  const late = () => {
    if (!app.extras.now) app.extras.use(() => app.settings.refresh());
    return app.extras.now;
  };
  const tasks = {
    // One object serves both the tasks section and the judge part of the alerts, so both read the
    // same choice.
    state: () => engineSettings.tasks,
    choice: () => preferences.current.tasksAgent ?? 'auto',
    choose: (tasksAgent: TasksChoice) => void preferences.update({ tasksAgent }),
  };
  return {
    opened: () => void engineSettings.lookAgain(),
    settings: () => preferences.current,
    update: (patch) => preferences.update(patch),
    chooseLanguage: (language) => void chooseLanguage(language, preferences, unsaved).catch(report),
    info: () => app.info,
    accounts: () =>
      accounts.enabled
        ? { accounts, machines: () => machineChoices(servers), openCard, toast: toasts.show }
        : undefined,
    tasks: () => (has('tasksAgent') ? tasks : undefined),
    alerts: () => ({
      settings: () => preferences.current.alerts,
      change: (patch) => void preferences.update({ alerts: patch }),
      playSound: () => app.attention.playSound(),
      tellsEngine: has('alertSettings'),
      watchesAll: has('backgroundWatch'),
      judge: has('tasksAgent')
        ? {
            tasks,
            // The person's own choice wins; without one, the judge named by the engine settings is
            // shown.
            judge: () => preferences.current.alerts.judge ?? engineSettings.judge,
            chooseJudge: (judge) => void preferences.update({ alerts: { judge } }),
            showAgents: () => app.settings.open('agents'),
          }
        : undefined,
    }),
    portals: () => ({
      limits: () => preferences.current.whatsapp,
      change: (whatsapp) => preferences.update({ whatsapp }),
      refresh: () => app.settings.refresh(),
      ...(has('portalProfiles') && {
        manageProfiles: () => app.extras.use(({ portals }) => portals.manageProfiles()),
      }),
    }),
    energy: () => late()?.energy.page,
    // The feature is checked first, so without it this page does not ask for the extras.
    voice: () => (has('voice') ? late()?.voicePage : undefined),
    updates: () => late()?.updates.page,
  };
}
