-- An offer names the addresses at which the caller could be reached. A missed call is kept
-- for whoever missed it, but nobody needs those any more.
select cron.schedule('forget old offers', '*/10 * * * *',
  $$update public.call_invitations set offer_sdp = ''
    where expires_at < now() and offer_sdp <> ''$$);
