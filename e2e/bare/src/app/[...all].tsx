import { BareChat } from '../BareChat';
import { BareHistory } from '../BareHistory';
import { BareList } from '../BareList';

const PAGES = { '': BareList, '#chat': BareChat, '#history': BareHistory };

/** What the application is measured beside: the same data, and nothing around it. */
export default function BarePage() {
  const Page = PAGES[location.hash as keyof typeof PAGES];
  return <Page />;
}
