/*
 * Turns a signing error into the translated sentence for the user. The kind picks the text's key;
 * a few kinds also look at the PIN flag, the technical text or the system's error code. The switch
 * has no default, so a compiler can warn when a new kind has no case here.
 */
#include "certstore/sign_error.h"

#include "foundation/texts.h"
#include "platform/system_text.h"

namespace certstore {

foundation::SharedString error_text(const SignError& error) {
  switch (error.kind) {
    using enum SignError::Kind;
    case NotCertificateFile:
      return tr("sign.error.not_certificate_file");
    case WrongPassword:
      return tr("sign.error.wrong_password");
    case NoPrivateKey:
      return tr("sign.error.no_private_key");
    case KeyMismatch:
      return tr("sign.error.key_mismatch");
    // A certificate that cannot be read gets the same sentence as a key of an unsupported kind.
    case UnsupportedKey:
    case UnreadableCertificate:
      return tr("sign.error.unsupported_key");
    // Three reasons share one sentence, so the user is not told whether the dates or the purpose
    // rule the certificate out.
    case CertificateExpired:
    case CertificateNotYetValid:
    case NotForSigning:
      return tr("sign.error.not_for_signing");
    case UnreadableStructure:
      return tr("sign.error.unreadable_structure");
    case Encrypted:
      return tr("sign.error.encrypted");
    case CertifiedNoChanges:
      return tr("sign.error.certified");
    case PageChanged:
      return tr("sign.error.page_changed");
    case SigningInternal:
      return tr("sign.error.internal");
    case Cancelled:
      return tr("sign.error.cancelled");
    case WrongPin:
      // The flag matters for this kind alone: the user must know that one more wrong PIN locks the
      // card.
      return error.last_try ? tr("sign.error.wrong_pin_last_try") : tr("sign.error.wrong_pin");
    case PinLocked:
      return tr("sign.error.pin_locked");
    case KeyGone:
      return tr("sign.error.key_gone");
    case PinExpired:
      return tr("sign.error.pin_expired");
    case NotLoggedIn:
      return tr("sign.error.not_logged_in");
    case DeviceError:
      return tr("sign.error.device");
    case KeyCannotSign:
      return tr("sign.error.key_cannot_sign");
    case KeychainLocked:
      return tr("sign.error.keychain_locked");
    // The technical text goes into the translated sentence as it is, in English.
    case SigningFailed:
      return tr("sign.error.failed", {{"error", error.text}});
    case ModuleUnusable:
      return tr("sign.error.module", {{"error", error.text}});
    case HelperMissing:
      return tr("sign.error.helper_missing");
    case TimestampUnreachable:
      return tr("sign.error.timestamp_unreachable", {{"error", error.text}});
    case TimestampLoginRefused:
      return tr("sign.error.timestamp_login_refused");
    case TimestampLoginInClear:
      return tr("sign.error.timestamp_login_in_clear");
    case TimestampUnusable:
      return tr("sign.error.timestamp_unusable");
    case SelfCheckFailed:
      return tr("sign.error.self_check");
    case InputUnreadable:
      return tr("sign.error.input");
    case OutputUnwritable:
      // Zero means that no system code was recorded, so there is no reason to show.
      if (error.system_code == 0) return tr("sign.error.output");
      return tr("sign.error.output_because",
                {{"reason", platform::system_text(error.system_code)}});
  }
  // Reached only by a value that is none of the enumerators.
  return {};
}

}  // namespace certstore
