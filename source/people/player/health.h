/// What the player can still take. Its maxima are "health_initial" and "armour_initial" of constants.ini.
#pragma once

class PLAYER_HEALTH
{
public:
    PLAYER_HEALTH();
    void SetImmortal(bool on) { m_isImmortal = on; }
    bool IsImmortal() const { return m_isImmortal; }
    /// Who was placed less than 5 seconds ago takes no damage.
    void Update(float seconds, float secondsSincePlaced);

    bool AddHealth(float amount);  ///< False: it was full.
    bool IsRoomForHealth(float amount) const;
    void SetHealth(float value);
    float GetHealth() const { return m_health; }
    float GetHealthFraction() const;

    bool AddArmour(float amount);
    bool IsRoomForArmour(float amount) const;
    void SetArmour(float value);
    float GetArmour() const { return m_armour; }

    bool IsProtected() const { return m_isProtected; }
    bool TakeDamage(float amount);  ///< False: nothing happened to him.
    float GetSecondsSinceDamage() const { return m_secondsSinceDamage; }

private:
    bool m_isImmortal = false, m_isProtected = false;
    float m_health, m_armour;
    float m_secondsSinceDamage = 0;
};
