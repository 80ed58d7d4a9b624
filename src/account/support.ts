/** Adds the functions for messages to the support team to `QZ.server`, and their sheets to `QZ.forms`. */
import { QZ } from '../foundation/qz';
import { copyText } from '../foundation/ui/clipboard';
import { DONATION_ADDRESSES, openDonationSheet } from './outbox/donate';
import { createDiagnostics, queueIdea, queueSupportMessage } from './outbox/messages';
import { deleteOutboxMessage, sendOutboxMessages, listOutboxMessages, queueOutboxMessage } from './outbox/outbox';
import { openSupportForm } from './outbox/support-form';
import { server } from './server';

/**
 * The keys are the names under which the functions become members of `server`, so renaming one
 * changes what callers must use.
 */
export const supportMessages = {
  queue: queueOutboxMessage,
  outbox: listOutboxMessages,
  drop: deleteOutboxMessage,
  flush: sendOutboxMessages,
  support: queueSupportMessage,
  idea: queueIdea,
  diagnostics: createDiagnostics,
};
export const supportForms = {
  supportForm: openSupportForm,
  donateSheet: openDonationSheet,
  copyText,
  DONATE: DONATION_ADDRESSES,
};

// Runs when the module is first imported; before that, these members are missing.
Object.assign(server, supportMessages);
// Keeps forms that other modules have already registered and creates the object if there is none.
QZ.forms = Object.assign(QZ.forms ?? {}, supportForms);
