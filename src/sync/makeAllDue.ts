import { makeWaitingMessagesDue } from '../database/dao/outboxDao';
import { makeWaitingReceiptsDue } from '../database/dao/receiptQueueDao';
import { makeWaitingUploadsDue } from '../database/dao/uploadQueueDao';

/** There is a way to the server again, so nothing sits out the rest of its wait. */
export const makeAllDue = () =>
  Promise.all([
    makeWaitingMessagesDue(),
    makeWaitingReceiptsDue(),
    makeWaitingUploadsDue(),
  ]);
