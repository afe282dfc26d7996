/*
 * Chooses the sheet that fits a request's kind and hands it the same two callbacks. There is no
 * default case: with strict null checks, a new kind without a case fails to compile.
 */
import type { Approval } from '../../shared/approvals.ts';
import { cloudCommandSheet } from '../cloud/cloud-command.ts';
import type { Sheet } from '../ui/sheet.ts';
import { agentCommandSheet } from './agent-command.ts';
import { maestroCloseSheet } from './maestro-close.ts';
import { batchSheet, messengerSheet } from './messenger-request.ts';

/** The sheet that asks the person about a request. `closed` runs after every answer too. */
export function requestSheet(request: Approval, reply: (answer: string) => void, closed: () => void): Sheet {
  switch (request.kind) {
    case 'agentCommand': {
      // `how` tells the WhatsApp requests apart by prefix; `messengerSheet` then separates control
      // from sending.
      const sheet = request.how.startsWith('whatsapp') ? messengerSheet : agentCommandSheet;
      return sheet(request, reply, closed);
    }
    case 'whatsappBatch':
      return batchSheet(request, reply, closed);
    case 'cloudCommand':
      return cloudCommandSheet(request, reply, closed);
    case 'maestroClose':
      return maestroCloseSheet(request, reply, closed);
  }
}
