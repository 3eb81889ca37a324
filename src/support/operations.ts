/*
 * Sorts the support functions by who may call them: tickets and problem reports are open to
 * anybody, the diagnostics need a sign-in, and sending a health report or switching telemetry
 * needs the settings.manage right.
 */
import { forAnybody, forRight, forSignedIn } from '../core/door.ts';
import { loadDiagnostics, sendHealthReport, setTelemetryEnabled } from './diagnostics-page.ts';
import { checkSupportReplies, loadReplyNotice, refreshPushedTicket, refreshSupport } from './refresh-tickets.ts';
import { loadReportForm, submitReport } from './submit-report.ts';
import {
  discardQueuedReport,
  loadSupportTicket,
  loadSupportTickets,
  markTicketSeen,
  sendReply,
  ticketAction,
} from './tickets.ts';

/**
 * A name listed in two groups would keep only the later entry.
 */
export const operations = {
  // Who can't even sign in needs help most.
  ...forAnybody({
    checkSupportReplies,
    discardQueuedReport,
    loadReplyNotice,
    loadReportForm,
    loadSupportTicket,
    loadSupportTickets,
    markTicketSeen,
    refreshPushedTicket,
    refreshSupport,
    sendReply,
    submitReport,
    ticketAction,
  }),
  ...forSignedIn({ loadDiagnostics }),
  ...forRight('settings.manage', { sendHealthReport, setTelemetryEnabled }),
};
